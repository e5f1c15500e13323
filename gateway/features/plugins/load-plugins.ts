import { realpathSync } from "node:fs"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { currentConfig } from "../../config/config.ts"
import { log } from "../../core/log.ts"
import { expandPath } from "../../core/paths.ts"
import type { Channel } from "../channels/channel.ts"
import { type InstallRecord, readInstallRecords } from "./install-records.ts"
import { addFault, addPlugin, loadedPlugins } from "./loaded-plugins.ts"
import { installedPluginFolders, type PluginFolder, readPluginFolder } from "./plugin-folders.ts"

/**
 * Loads the plug-ins in the folders that the settings name, and those that the application has installed, if the
 * settings allow them. For all others, records the reason.
 */
export async function loadPlugins() {
  const { load = [] } = currentConfig().plugins ?? {}
  const installed = installedPluginFolders()
  const records = installed.length ? readInstallRecords() : {}
  for (const path of load) await tryToLoad(expandPath(path) ?? path, () => undefined)
  for (const folder of installed) await tryToLoad(folder, plugin => findInstallFault(plugin, records))
}

/** Loads a plug-in unless `faultOf` or the settings have a reason against it. Records and logs the reason then. */
async function tryToLoad(folder: string, faultOf: (plugin: PluginFolder) => string | undefined) {
  let id = folder
  try {
    const plugin = readPluginFolder(folder)
    id = plugin.id
    if (loadedPlugins().some(other => other.id === id)) return
    const fault = faultOf(plugin) ?? settingsFault(id)
    if (fault) throw new Error(fault)
    addPlugin({ id, folder, channels: await channelsOf(plugin) })
  } catch (error) {
    const reason = `The plug-in ${id} is not loaded: ${(error as Error).message}`
    log.error(reason)
    addFault(id, reason)
  }
}

/**
 * Returns why an installed plug-in must not run, or undefined if it may. Any program could have put a folder there, so
 * only the application's own installations are allowed.
 */
function findInstallFault({ id, folder, version }: PluginFolder, records: Record<string, InstallRecord>) {
  const record = Object.hasOwn(records, id) ? records[id] : undefined
  if (!record) return "it was not installed by Tessro"
  if (record.installPath !== realpathSync(folder))
    return `it was installed in ${record.installPath}, not in ${folder}`
  if (record.version !== version) return `version ${record.version} was installed, and ${version} lies there`
  return undefined
}

/** Returns why the settings don't allow a plug-in, or undefined if they do. */
function settingsFault(id: string): string | undefined {
  const { enabled, entries, allow } = currentConfig().plugins ?? {}
  if (enabled === false) return "plugins.enabled is false"
  if (entries?.[id]?.enabled === false) return `plugins.entries.${id}.enabled is false`
  return allow?.includes(id) === false ? `plugins.allow does not name it` : undefined
}

async function channelsOf({ id, folder, main }: PluginFolder): Promise<Channel[]> {
  const module = await import(pathToFileURL(join(folder, main)).href)
  const plugin = module.default as { id?: unknown; channels?: Channel[] } | undefined
  if (plugin?.id !== id) throw new Error(`${main} must export { id: "${id}" }`)
  return plugin.channels ?? []
}
