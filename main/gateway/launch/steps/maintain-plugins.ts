import { join } from "node:path"
import { runCachedMaintenanceTask } from "../../maintenance/cache/run-cached.ts"
import { dirSignature, fileSignature } from "../../maintenance/cache/signatures.ts"
import { maintainPlugins } from "../../plugins/install/maintain.ts"
import { resolvePluginSource } from "../../plugins/install/plugin-source.ts"
import { type ManagedPlugin, managedPlugins } from "../../plugins/managed-plugins.ts"
import {
  getInstalledPluginsDir,
  getPluginDir,
  pluginManifest,
  readInstalledVersion,
} from "../../plugins/plugin-folder.ts"
import type { MaintenanceStep } from "../types.ts"

const name = "plugin-maintenance"

/** Installs, updates and removes plug-ins. Changes none if the configured channels are unknown. */
export const maintainPluginsStep: MaintenanceStep = {
  timing: "pluginMaintenanceMs",
  async run({ maintenance, packageDir, pluginsToMaintain }) {
    if (!pluginsToMaintain) return
    maintenance[name] = await runCachedMaintenanceTask({
      name,
      packageDir,
      readInputs: () => ({
        pluginsToMaintain: pluginsToMaintain.toSorted(),
        extensionsDir: dirSignature(getInstalledPluginsDir()),
        plugins: managedPlugins.map(describePlugin),
      }),
      run: () => maintainPlugins(pluginsToMaintain),
    })
  },
  onFailure: { warn: "Failed to auto-upgrade plugins:" },
}

/** Describes a plug-in's installed files, and those that an installation would copy. */
function describePlugin(plugin: ManagedPlugin) {
  const installed = getPluginDir(plugin.id)
  const source = resolvePluginSource(plugin)
  return {
    // Also "missing" if the plug-in's entry files are.
    version: readInstalledVersion(installed) ?? "missing",
    installed: signaturesIn(installed),
    source: source ? { ...source, files: signaturesIn(source.dir) } : "missing",
  }
}

const signaturesIn = (folder: string) =>
  [pluginManifest, "package.json"].map(name => fileSignature(join(folder, name)))
