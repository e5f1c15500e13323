import { join } from "node:path"
import { runCachedMaintenanceTask } from "../../maintenance/cache/run-cached.ts"
import { dirSignature, fileSignature } from "../../maintenance/cache/signatures.ts"
import { maintainPlugins } from "../../plugins/install/maintain.ts"
import { resolvePluginSource } from "../../plugins/install/plugin-source.ts"
import { type ManagedPlugin, managedPlugins } from "../../plugins/managed-plugins.ts"
import {
  getExtensionsDir,
  getPluginDir,
  pluginManifest,
  readInstalledVersion,
} from "../../plugins/plugin-folder.ts"
import type { MaintenanceStep } from "../types.ts"

const name = "plugin-maintenance"

/** Installs, updates and removes plug-ins. While nobody knows the configured channels, all stay as they are. */
export const maintainPluginsStep: MaintenanceStep = {
  timing: "pluginMaintenanceMs",
  async run({ maintenance, packageDir, pluginsToMaintain }) {
    if (!pluginsToMaintain) return
    maintenance[name] = await runCachedMaintenanceTask({
      name,
      packageDir,
      readInputs: () => ({
        pluginsToMaintain: pluginsToMaintain.toSorted(),
        extensionsDir: dirSignature(getExtensionsDir()),
        plugins: managedPlugins.map(describePlugin),
      }),
      run: () => maintainPlugins(pluginsToMaintain),
    })
  },
  onFailure: { warn: "Failed to auto-upgrade plugins:" },
}

/** What is installed of a plug-in, and what would be. */
function describePlugin(plugin: ManagedPlugin) {
  const installed = getPluginDir(plugin.id)
  const source = resolvePluginSource(plugin)
  return {
    // Tells also whether its entry files are there.
    version: readInstalledVersion(installed) ?? "missing",
    installed: signaturesIn(installed),
    source: source ? { ...source, files: signaturesIn(source.dir) } : "missing",
  }
}

const signaturesIn = (folder: string) =>
  [pluginManifest, "package.json"].map(name => fileSignature(join(folder, name)))
