/*
 * Installs a single plug-in on demand and reports the outcome as a result that carries a warning
 * instead of throwing. The installed version is compared with the best available source, a
 * differing copy is replaced, and whatever is then in place is registered through
 * `trustInstalledPlugin`. A failed replacement is only fatal if no usable plug-in was there
 * before.
 */
import { logger } from "../../../core/logger.ts"
import { findPluginOfChannel, type ManagedPlugin } from "../managed-plugins.ts"
import { getPluginDir, readInstalledVersion } from "../plugin-folder.ts"
import { trustInstalledPlugin } from "../records/trust-plugin.ts"
import { describeError, type ErrorDetails } from "./describe-error.ts"
import { getBundledPluginDirs, type PluginSource, resolvePluginSource } from "./plugin-source.ts"
import { replacePlugin } from "./replace-plugin.ts"

export type InstallResult = { installed: true } | { installed: false; warning: string }

/** Windows refuses to move a folder while a virus scanner reads it, so a retry can help. */
const maxAttempts = process.platform === "win32" ? 2 : 1

/** Immediately installs the plug-in that a channel needs. Most channels need none. `channelId` is the gateway's id. */
export function installPackagedChannelPlugin(channelId: string): InstallResult {
  const plugin = findPluginOfChannel(channelId)
  // Besides channels without a plug-in, this passes over plug-ins without a label, such as
  // `qqbot`, which are left to the maintenance before a launch.
  if (!plugin?.label) return { installed: true }
  const { id, label } = plugin
  const source = resolvePluginSource(plugin)
  const installed = readInstalledVersion(getPluginDir(id))
  // Any difference counts, not just a newer source, so an installed "99.0.0" is replaced with a
  // shipped "1.0.0". If nothing is installed, `installed` is undefined and differs as well.
  if (source && source.version !== installed) {
    const versions = installed ? `Upgrading ${label} plugin: ${installed} →` : `Installing ${label} plugin:`
    logger.info(`[plugin] ${versions} ${source.version} (${source.kind})`)
    const hasNewOne = tryToReplace(plugin, source)
    // After a failed upgrade the old copy is still in place, so it goes on to be registered below.
    if (!hasNewOne && !installed) {
      return { installed: false, warning: `Failed to install bundled ${label} plugin mirror` }
    }
  }
  if (!source && !installed) {
    const places = getBundledPluginDirs(id).join(" | ")
    return { installed: false, warning: `Bundled ${label} plugin mirror not found. Checked: ${places}` }
  }
  // Also runs if nothing was replaced, so that an up-to-date copy gets its registration too.
  return trustInstalledPlugin(id, getPluginDir(id))
    ? { installed: true }
    : { installed: false, warning: `Failed to trust ${label} plugin metadata` }
}

/** Installs the plug-in that generates images through an endpoint of the user's choice. */
export const ensureImageRelayPlugin = () => installPackagedChannelPlugin("tessro-openai-image")

function tryToReplace(plugin: ManagedPlugin, source: PluginSource): boolean {
  const attempts: (ErrorDetails & { attempt: number })[] = []
  // The list is both the counter and the log: failures are collected and reported in one warning
  // after the last attempt. Retries follow at once, without a pause.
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
