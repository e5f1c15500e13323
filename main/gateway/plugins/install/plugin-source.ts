import { dirname, join } from "node:path"
import { app } from "#shell"
import { getResourcesDir } from "../../config/paths.ts"
import type { ManagedPlugin } from "../managed-plugins.ts"
import { hasManifest, readPackageVersion } from "../plugin-folder.ts"
import { comparePluginVersions } from "./compare-plugin-versions.ts"

export interface PluginSource {
  dir: string
  version: string
  /** Whether the plug-in ships with Tessro, or is a package of the development tree. */
  kind: "bundled" | "node_modules"
}

/**
 * Returns the folders in which a plug-in that ships with Tessro can be. So far, only `resources` has any: the other
 * folder is for builds that add their own, as `node_modules` is below. The working directory is never one of them:
 * whoever starts Tessro in a downloaded project would run its code.
 */
export function getBundledPluginDirs(id: string): string[] {
  const root = dirname(getResourcesDir())
  const places = app.isPackaged ? ["", "resources"] : ["build", "resources"]
  return places.map(place => join(root, place, "brantlix-plugins", id))
}

/** Returns the newest copy that can be installed. */
export function resolvePluginSource({ id, packageName }: ManagedPlugin): PluginSource | undefined {
  const sources = getBundledPluginDirs(id).flatMap(dir => sourceAt(dir, "bundled"))
  if (!app.isPackaged) {
    const modules = join(dirname(getResourcesDir()), "node_modules")
    sources.push(...sourceAt(join(modules, packageName), "node_modules"))
  }
  // Of equal versions, the first source stays first.
  return sources.toSorted((a, b) => comparePluginVersions(b.version, a.version))[0]
}

function sourceAt(dir: string, kind: PluginSource["kind"]): PluginSource[] {
  const version = hasManifest(dir) ? readPackageVersion(dir) : undefined
  return version ? [{ dir, version, kind }] : []
}
