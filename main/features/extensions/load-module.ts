import { existsSync } from "node:fs"
import { findPackageJSON } from "node:module"
import { isAbsolute } from "node:path"
import { pathToFileURL } from "node:url"
import { logger } from "../../core/logger.ts"
import { isPlainObject } from "../../core/plain-object.ts"
import { messageOf } from "../../core/text-of.ts"
import type { Extension } from "./extension.ts"

/** Loads an extension by its package's name or by the absolute path of its file. Never fails. */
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
    // Also for a package that the extension needs and doesn't find: the message has its name.
    logger.warn(`[extensions] Failed to load extension "${id}": ${messageOf(error)}`)
  }
}

/** What is there and can't be loaded, like a package that isn't built, is worth a warning; so is a relative path. */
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
