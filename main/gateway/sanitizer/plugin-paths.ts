/*
 * Filters plug-in paths out of the configuration wherever they may be listed: in `plugins` itself,
 * in `plugins.load` or in `plugins.load.paths`. One shared filter decides and reports, and
 * containers that it leaves empty are removed in the last form only.
 */
import { existsSync } from "node:fs"
import { isAbsolute } from "node:path"
import { isPlainObject } from "../../../common/plain-object.ts"
import { isGatewayPackagePluginPath } from "../plugins/catalog/package-path.ts"
import type { Rule } from "./rule.ts"

/**
 * Removes the paths of the gateway's own plug-ins, which it finds automatically, and of missing files and folders,
 * which it would report as errors.
 */
export const dropStalePluginPaths: Rule = (config, say) => {
  const keep = (paths: unknown[], place: string) =>
    paths.filter(path => {
      if (!isStale(path)) return true
      say(`Removing stale/bundled plugin path "${path}" from ${place}`)
      return false
    })

  const { plugins } = config
  if (Array.isArray(plugins)) config.plugins = keep(plugins, "brantlix.json")
  if (!isPlainObject(plugins)) return
  const { load } = plugins
  if (Array.isArray(load)) plugins.load = keep(load, "brantlix.json")
  if (!isPlainObject(load) || !Array.isArray(load.paths)) return
  const kept = keep(load.paths, "plugins.load.paths")
  // The filter only drops items, so an equal length means that nothing has changed.
  if (kept.length === load.paths.length) return
  if (kept.length) load.paths = kept
  else delete load.paths
  if (!Object.keys(load).length) delete plugins.load
}

/**
 * Relative paths are kept, since existsSync would look for them from this process's working
 * directory.
 */
const isStale = (path: unknown) =>
  typeof path === "string" && isAbsolute(path) && (isGatewayPackagePluginPath(path) || !existsSync(path))
