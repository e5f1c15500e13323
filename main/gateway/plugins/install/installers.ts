import { logger } from "../../../core/logger.ts"
import { findPluginOfChannel, type ManagedPlugin } from "../managed-plugins.ts"
import { getPluginDir, readInstalledVersion } from "../plugin-folder.ts"
import { trustInstalledPlugin } from "../records/trust-plugin.ts"
import { describeError, type ErrorDetails } from "./describe-error.ts"
import { getBundledPluginDirs, type PluginSource, resolvePluginSource } from "./plugin-source.ts"
import { replacePlugin } from "./replace-plugin.ts"

export type InstallResult = { installed: true } | { installed: false; warning: string }

/** Windows refuses to move a folder while a virus scanner looks at it. */
const maxAttempts = process.platform === "win32" ? 2 : 1

/** Installs at once what a channel needs, by the gateway's id of it. Most need nothing. */
export function installPackagedChannelPlugin(channelId: string): InstallResult {
  const plugin = findPluginOfChannel(channelId)
  if (!plugin?.label) return { installed: true }
  const { id, label } = plugin
  const source = resolvePluginSource(plugin)
  const installed = readInstalledVersion(getPluginDir(id))
  if (source && source.version !== installed) {
    const versions = installed ? `Upgrading ${label} plugin: ${installed} →` : `Installing ${label} plugin:`
    logger.info(`[plugin] ${versions} ${source.version} (${source.kind})`)
    const hasNewOne = tryToReplace(plugin, source)
    if (!hasNewOne && !installed) {
      return { installed: false, warning: `Failed to install bundled ${label} plugin mirror` }
    }
  }
  if (!source && !installed) {
    const places = getBundledPluginDirs(id).join(" | ")
    return { installed: false, warning: `Bundled ${label} plugin mirror not found. Checked: ${places}` }
  }
  return trustInstalledPlugin(id, getPluginDir(id))
    ? { installed: true }
    : { installed: false, warning: `Failed to trust ${label} plugin metadata` }
}

/** For pictures from an endpoint of the user's choice. */
export const ensureImageRelayPlugin = () => installPackagedChannelPlugin("tessro-openai-image")

function tryToReplace(plugin: ManagedPlugin, source: PluginSource): boolean {
  const attempts: (ErrorDetails & { attempt: number })[] = []
  while (attempts.length < maxAttempts) {
    try {
      replacePlugin(plugin, source)
      logger.info(`Installed ${plugin.label} plugin from ${source.kind}: ${source.dir}`)
      return true
    } catch (error) {
      attempts.push({ attempt: attempts.length + 1, ...describeError(error) })
    }
  }
  logger.warn(`[plugin] Install failed for ${plugin.label}`, {
    sourceDir: source.dir,
    targetDir: getPluginDir(plugin.id),
    attempts,
  })
  return false
}
