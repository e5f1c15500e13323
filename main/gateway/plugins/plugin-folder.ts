import { existsSync, statSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { getBrantlixStateDir } from "../config/paths.ts"
import { toLongPath } from "./files/long-path.ts"
import { readObjectIfAny } from "./files/read-object.ts"

export const pluginManifest = "brantlix.plugin.json"

export const getInstalledPluginsDir = () => join(getBrantlixStateDir(), "extensions")

export const getPluginDir = (id: string) => join(getInstalledPluginsDir(), id)

export const hasManifest = (directory: string) => existsSync(toLongPath(join(directory, pluginManifest)))

/** Returns the trimmed id from the manifest in a folder, or undefined if it can't be read. */
export function readPluginId(directory: string): string | undefined {
  const id = readObjectIfAny(join(directory, pluginManifest))?.id
  return typeof id === "string" ? id.trim() || undefined : undefined
}

export const readPackageVersion = (directory: string): string | undefined =>
  versionIn(readObjectIfAny(join(directory, "package.json")))

const versionIn = ({ version }: JsonObject = {}) =>
  typeof version === "string" ? version || undefined : undefined

/** Returns the version of a complete plug-in. An interrupted or corrupt copy has none, and counts as not installed. */
export function readInstalledVersion(directory: string): string | undefined {
  const manifest = readObjectIfAny(join(directory, "package.json"))
  if (!manifest || !hasManifest(directory)) return undefined
  const isWhole = declaredEntries(manifest).every(entry => isFilled(join(directory, String(entry))))
  return isWhole ? versionIn(manifest) : undefined
}

/** Returns the entry files that a plug-in's `package.json` declares. */
export function declaredEntries(manifest: JsonObject): unknown[] {
  const { brantlix, main, module } = manifest
  const extensions = isPlainObject(brantlix) ? brantlix.extensions : undefined
  if (Array.isArray(extensions) && extensions.length) return extensions
  return [main, module].filter(entry => entry !== undefined)
}

/** After a power failure, a file can exist and be empty. */
function isFilled(path: string): boolean {
  const file = statSync(toLongPath(path), { throwIfNoEntry: false })
  return file?.isFile() === true && file.size > 0
}
