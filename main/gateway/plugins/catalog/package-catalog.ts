import { readdirSync } from "node:fs"
import { join } from "node:path"
import type { JsonObject } from "../../../../common/plain-object.ts"
import { getBundledExtensionDirs } from "../../config/paths.ts"
import { readObjectIfAny } from "../files/read-object.ts"
import { pluginManifest } from "../plugin-folder.ts"

export interface PackagePlugin {
  id: string
  enabledByDefault: boolean
  /** The model providers that the plug-in serves. */
  providers: string[]
  legacyPluginIds: string[]
}

export interface PackagePluginCatalog {
  /** The ids of all plug-ins. */
  all: ReadonlySet<string>
  /** The ids of those that are enabled by default. */
  enabledByDefault: readonly string[]
  manifestsById: ReadonlyMap<string, PackagePlugin>
}

let catalog: PackagePluginCatalog | undefined

/**
 * Returns the plug-ins that ship with the gateway's package. Cached, since they don't change while the application
 * runs.
 */
export function getPackagePluginCatalog(): PackagePluginCatalog {
  catalog ??= summarize(listPackagePluginManifests(getBundledExtensionDirs()))
  return catalog
}

/**
 * Returns the plug-ins in several folders. One that is in more than one of them gets what any of its manifests says.
 */
export function listPackagePluginManifests(folders: string[]): PackagePlugin[] {
  const plugins = new Map<string, PackagePlugin>()
  for (const manifest of folders.flatMap(readManifests)) {
    const { id } = manifest
    if (typeof id !== "string" || !id.trim()) continue
    const known = plugins.get(id)
    plugins.set(id, {
      id,
      enabledByDefault: known?.enabledByDefault || manifest.enabledByDefault === true,
      providers: union(known?.providers, manifest.providers),
      legacyPluginIds: union(known?.legacyPluginIds, manifest.legacyPluginIds),
    })
  }
  return [...plugins.values()]
}

function summarize(plugins: PackagePlugin[]): PackagePluginCatalog {
  return {
    all: new Set(plugins.map(plugin => plugin.id)),
    enabledByDefault: plugins.filter(plugin => plugin.enabledByDefault).map(plugin => plugin.id),
    manifestsById: new Map(plugins.map(plugin => [plugin.id, plugin])),
  }
}

function readManifests(folder: string): JsonObject[] {
  try {
    return readdirSync(folder)
      .map(name => readObjectIfAny(join(folder, name, pluginManifest)))
      .filter(manifest => manifest !== undefined)
  } catch {
    return []
  }
}

function union(known: string[] = [], more: unknown): string[] {
  const texts = Array.isArray(more) ? more.filter(text => typeof text === "string" && text) : []
  return [...new Set([...known, ...texts])]
}
