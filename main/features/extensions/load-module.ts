import { existsSync } from "node:fs"
import { findPackageJSON } from "node:module"
import { isAbsolute } from "node:path"
import { pathToFileURL } from "node:url"
import { isPlainObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import type { Extension } from "./extension.ts"

/** Loads an extension by its package name or by the absolute path of its file. Never rejects. */
export async function loadExtensionModule(id: string): Promise<Extension | undefined> {
  if (!isInstalled(id)) {
    logger.debug(`[extensions] "${id}" not loadable at runtime (expected when using ext-bridge)`)
    return
  }
  try {
    const module = await import(isAbsolute(id) ? pathToFileURL(id).href : import.meta.resolve(id))
    const extension: unknown = module.default ?? module.extension
    if (isExtension(extension)) return extension
    logger.warn(`[extensions] Module "${id}" does not export a valid Extension`)
  } catch (error) {
    // The reason can be a missing dependency of the extension, which the message then names.
    logger.warn(`[extensions] Failed to load extension "${id}": ${messageOf(error)}`)
  }
}

/**
 * Whether there is something to load. If it exists and fails to load, like a package that isn't built, the caller logs
 * a warning. A relative path is always worth that warning.
 */
function isInstalled(id: string): boolean {
  if (isAbsolute(id)) return existsSync(id)
  if (id.startsWith(".")) return true
  try {
    findPackageJSON(id, import.meta.url)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== "ERR_MODULE_NOT_FOUND"
  }
}

const isExtension = (value: unknown): value is Extension =>
  isPlainObject(value) && typeof value.setup === "function"
