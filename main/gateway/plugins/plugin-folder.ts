import { existsSync, statSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { getBrantlixStateDir } from "../config/paths.ts"
import { toLongPath } from "./files/long-path.ts"
import { readObjectIfAny } from "./files/read-object.ts"

export const pluginManifest = "brantlix.plugin.json"

export const getExtensionsDir = () => join(getBrantlixStateDir(), "extensions")

export const getPluginDir = (id: string) => join(getExtensionsDir(), id)

export const hasManifest = (directory: string) => existsSync(toLongPath(join(directory, pluginManifest)))

/** The trimmed id of the manifest in a folder; nothing when there is none to be read. */
export function readPluginId(directory: string): string | undefined {
  const id = readObjectIfAny(join(directory, pluginManifest))?.id
  return typeof id === "string" ? id.trim() || undefined : undefined
}

export const readPackageVersion = (directory: string): string | undefined =>
  versionIn(readObjectIfAny(join(directory, "package.json")))

const versionIn = ({ version }: JsonObject = {}) =>
  typeof version === "string" ? version || undefined : undefined

/**
 * The version of a plug-in that is there whole. A copy that was interrupted or damaged has none: it counts as not
 * installed.
 */
export function readInstalledVersion(directory: string): string | undefined {
  const manifest = readObjectIfAny(join(directory, "package.json"))
  if (!manifest || !hasManifest(directory)) return undefined
  const isWhole = declaredEntries(manifest).every(entry => isFilled(join(directory, String(entry))))
  return isWhole ? versionIn(manifest) : undefined
}

/** The files that a plug-in says it begins with, as its package.json has them. */
export function declaredEntries(manifest: JsonObject): unknown[] {
  const { brantlix, main, module } = manifest
  const extensions = isPlainObject(brantlix) ? brantlix.extensions : undefined
  if (Array.isArray(extensions) && extensions.length) return extensions
  return [main, module].filter(entry => entry !== undefined)
}

/** After a power cut a file can be there and hold nothing. */
function isFilled(path: string): boolean {
  const file = statSync(toLongPath(path), { throwIfNoEntry: false })
  return file?.isFile() === true && file.size > 0
}
