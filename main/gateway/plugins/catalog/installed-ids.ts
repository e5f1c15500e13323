import { readdirSync } from "node:fs"
import { dirname, join } from "node:path"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { expandHomePath } from "../../config/paths.ts"
import { getInstalledPluginsDir, getPluginDir, readPluginId } from "../plugin-folder.ts"
import { feishuPluginIds } from "./plugin-ids.ts"

export function findInstalledFeishuPluginId(): string | null {
  for (const id of feishuPluginIds) {
    const found = readPluginId(getPluginDir(id))
    if (found) return found
  }
  return null
}

/** Returns the ids of the plug-ins that are installed in the gateway's state folder. */
export function listInstalledExtensionPluginIds(): Set<string> {
  try {
    const folders = readdirSync(getInstalledPluginsDir()).map(name => join(getInstalledPluginsDir(), name))
    return new Set(folders.flatMap(folder => readPluginId(folder) ?? []))
  } catch {
    return new Set()
  }
}

/** Returns the paths from which the user lets the gateway load plug-ins. `plugins` itself can be the list of them. */
function listPluginLoadPaths(plugins: unknown): string[] {
  const load = isPlainObject(plugins) ? plugins.load : plugins
  const paths = isPlainObject(load) ? load.paths : load
  return Array.isArray(paths) ? paths.filter(path => typeof path === "string" && path.trim()) : []
}

/** Returns the id of the plug-in at a path, which can also be that of its entry file. */
function readPluginIdAtPath(path: string): string | null {
  const place = expandHomePath(path.trim())
  return readPluginId(place) ?? readPluginId(dirname(place)) ?? null
}

/** Returns the ids of the plug-ins that the user has the gateway load from other places. */
export function listLoadPathPluginIds(config: JsonObject): Set<string> {
  return new Set(listPluginLoadPaths(config.plugins).flatMap(path => readPluginIdAtPath(path) ?? []))
}
