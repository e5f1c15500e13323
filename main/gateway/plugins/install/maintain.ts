import { logger } from "../../../core/logger.ts"
import type { JsonObject } from "../../../core/plain-object.ts"
import { modelRefOf } from "../../../providers/gateway-files/agents.ts"
import { valueAt } from "../../config/object-path.ts"
import { entryAt } from "../files/entry-at.ts"
import { applyPluginFixups } from "../files/fix-ups.ts"
import { removeTreeSafely } from "../files/remove-tree.ts"
import { findPluginOfChannel, type ManagedPlugin, managedPlugins } from "../managed-plugins.ts"
import { getPluginDir, hasManifest, readInstalledVersion } from "../plugin-folder.ts"
import { trustInstalledPlugin } from "../records/trust-plugin.ts"
import { resolvePluginSource } from "./plugin-source.ts"
import { replacePlugin } from "./replace-plugin.ts"

const imageRelay = "tessro-openai-image"
const webSearch = "tessro-doubao-search"

/** What has to be installed: the configured channels, and the plug-ins that the gateway works with itself. */
export function listPluginsToMaintain(channels: readonly string[], config: JsonObject): string[] {
  const model = modelRefOf(valueAt(config, "agents.defaults.imageGenerationModel"))
  const provider = model?.split("/")[0]?.trim()
  return [...new Set([...channels, ...(provider === imageRelay ? [imageRelay] : []), webSearch])]
}

/** Installs what is to be there and removes the plug-ins of channels that are gone. True when all of it worked. */
export function maintainPlugins(keys: readonly string[]): boolean {
  const results = [ensureMaintainedPlugins(keys), removeUnconfiguredChannelPlugins(keys)]
  return !results.includes(false)
}

function ensureMaintainedPlugins(keys: readonly string[]): boolean {
  const plugins = keys.flatMap(key => findPluginOfChannel(key) ?? [])
  return !plugins.map(ensurePlugin).includes(false)
}

/** The installed plug-in follows the application's, also back to an older version. */
function ensurePlugin(plugin: ManagedPlugin): boolean {
  const { id, key } = plugin
  const target = getPluginDir(id)
  const source = resolvePluginSource(plugin)
  if (!source) return true
  const installed = readInstalledVersion(target)
  const isUpgrade = hasManifest(target)
  try {
    if (installed === source.version) {
      applyPluginFixups(target)
    } else {
      const versions = isUpgrade ? `${installed ?? null} → ${source.version}` : source.version
      const what = isUpgrade ? "Auto-upgrading" : "Installing"
      logger.info(`[plugin] ${what} ${key} plugin: ${versions} (${source.kind})`)
      replacePlugin(plugin, source)
    }
    return trustInstalledPlugin(id, target)
  } catch (error) {
    const what = isUpgrade ? "auto-upgrade" : "install"
    logger.warn(`[plugin] Failed to ${what} ${key} plugin from ${source.kind}:`, error)
    return false
  }
}

/** Their records go with the next look at what is installed. */
function removeUnconfiguredChannelPlugins(keys: readonly string[]): boolean {
  const unused = managedPlugins.filter(({ key, stays }) => !stays && !keys.includes(key))
  return !unused.map(removePlugin).includes(false)
}

function removePlugin({ id, key }: ManagedPlugin): boolean {
  const directory = getPluginDir(id)
  if (!entryAt(directory)) return true
  logger.info(`[plugin] Removing unconfigured channel plugin: ${key} (${id})`)
  try {
    removeTreeSafely(directory)
    return true
  } catch (error) {
    logger.warn(`[plugin] Failed to remove unconfigured channel plugin ${key}:`, error)
    return false
  }
}
