import { dirname, join } from "node:path"
import { app } from "#shell"
import { getResourcesDir } from "../../config/paths.ts"
import type { ManagedPlugin } from "../managed-plugins.ts"
import { hasManifest, readPackageVersion } from "../plugin-folder.ts"
import { comparePluginVersions } from "./compare-plugin-versions.ts"

export interface PluginSource {
  dir: string
  version: string
  /** What ships with Tessro, or a package of the development tree. */
  kind: "bundled" | "node_modules"
}

/**
 * Where a plug-in may lie that ships with Tessro. Never in the working directory: whoever starts Tessro in a
 * downloaded project would run its code.
 */
export function getBundledPluginDirs(id: string): string[] {
  const root = dirname(getResourcesDir())
  const places = app.isPackaged ? ["", "resources"] : ["build", "resources"]
  return places.map(place => join(root, place, "brantlix-plugins", id))
}

/** The newest copy that can be installed. */
export function resolvePluginSource({ id, packageName }: ManagedPlugin): PluginSource | undefined {
  const sources = getBundledPluginDirs(id).flatMap(dir => sourceAt(dir, "bundled"))
  if (!app.isPackaged) {
    const modules = join(dirname(getResourcesDir()), "node_modules")
    sources.push(...sourceAt(join(modules, packageName), "node_modules"))
  }
  // Of equal ones the first stays first.
  return sources.toSorted((a, b) => comparePluginVersions(b.version, a.version))[0]
}

function sourceAt(dir: string, kind: PluginSource["kind"]): PluginSource[] {
  const version = hasManifest(dir) ? readPackageVersion(dir) : undefined
  return version ? [{ dir, version, kind }] : []
}
