/*
 * Brings the installed plug-ins in line with the configuration. `listPluginsToMaintain` turns the
 * channels and the image model into keys, and `maintainPlugins` uses the same keys twice: to
 * install or update what they name, and to remove managed plug-ins that they don't. Failures are
 * logged per plug-in and reduced to one boolean, so one broken plug-in doesn't hold up the rest.
 */
import type { JsonObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { modelRefOf } from "../../../providers/gateway-files/agent-files.ts"
import { valueAt } from "../../config/object-path.ts"
import { entryAt } from "../files/entry-at.ts"
import { applyPluginFixups } from "../files/fix-ups.ts"
import { removeTreeSafely } from "../files/remove-tree.ts"
import { findPluginOfChannel, type ManagedPlugin, managedPlugins } from "../managed-plugins.ts"
import { getPluginDir, hasManifest, readInstalledVersion } from "../plugin-folder.ts"
import { trustInstalledPlugin } from "../records/trust-plugin.ts"
import { resolvePluginSource } from "./plugin-source.ts"
import { replacePlugin } from "./replace-plugin.ts"

/**
 * Must equal the plug-in's `key` as well as the provider part of a model reference, since it is
 * compared with both.
 */
const imageRelay = "tessro-openai-image"
const webSearch = "tessro-doubao-search"

/**
 * Returns the keys of the plug-ins to install: those of the configured channels, and those that the gateway itself
 * uses.
 */
export function listPluginsToMaintain(channels: readonly string[], config: JsonObject): string[] {
  const model = modelRefOf(valueAt(config, "agents.defaults.imageGenerationModel"))
  // "tessro-openai-image/any" gives "tessro-openai-image", which adds the image plug-in. Without a
  // model this is undefined and adds nothing.
  const provider = model?.split("/")[0]?.trim()
  return [...new Set([...channels, ...(provider === imageRelay ? [imageRelay] : []), webSearch])]
}

/**
 * Installs the given plug-ins, and removes those of channels that are no longer configured. Returns whether all of it
 * succeeded.
 */
export function maintainPlugins(keys: readonly string[]): boolean {
  // Both calls run before the results are looked at, so a failed installation doesn't prevent the
  // removal.
  const results = [ensureMaintainedPlugins(keys), removeUnconfiguredChannelPlugins(keys)]
  return !results.includes(false)
}

function ensureMaintainedPlugins(keys: readonly string[]): boolean {
  // Drops keys without a managed plug-in, such as channels that are part of the gateway.
  const plugins = keys.flatMap(key => findPluginOfChannel(key) ?? [])
  // `map` finishes for all plug-ins before the result is checked. `every` would stop at the first
  // failure and leave the later ones uninstalled.
  return !plugins.map(ensurePlugin).includes(false)
}

/** Installs the application's version of a plug-in, even if that is older than the installed one. */
function ensurePlugin(plugin: ManagedPlugin): boolean {
  const { id, key } = plugin
  const target = getPluginDir(id)
  const source = resolvePluginSource(plugin)
  // Nothing to install from counts as success, and a copy that is already there stays as it is.
  if (!source) return true
  const installed = readInstalledVersion(target)
  // Only affects the wording of the logs. An incomplete copy can have a manifest but no installed
  // version, and is then logged as "null → 1.0.0".
  const isUpgrade = hasManifest(target)
  try {
    if (installed === source.version) {
      // The right version is already there, so the fix-ups are applied to it in place, without a
      // swap.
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

/** Leaves the install records to `syncInstallRecords`. */
function removeUnconfiguredChannelPlugins(keys: readonly string[]): boolean {
  // Compares keys, not ids: Feishu is configured as `feishu`, but its folder is
  // `feishu-brantlix-plugin`. The image plug-in isn't marked as staying, so it goes once the model
  // no longer names it.
  const unused = managedPlugins.filter(({ key, staysInstalled }) => !staysInstalled && !keys.includes(key))
  return !unused.map(removePlugin).includes(false)
}

function removePlugin({ id, key }: ManagedPlugin): boolean {
  const directory = getPluginDir(id)
  // A plug-in that was never installed counts as removed.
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
