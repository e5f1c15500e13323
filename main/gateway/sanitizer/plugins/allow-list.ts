/*
 * Rebuilds `plugins.allow` from the old list, the configured channels and the catalog of plug-ins
 * that the gateway ships. External ids stay if something vouches for them, shipped ids only if
 * they are required, and then missing channels and required plug-ins are added. It reads `entries`
 * and the providers, so rules that change those have to run earlier.
 */
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { collectActiveProviderIds } from "../../../providers/gateway-files/active-providers.ts"
import { listConfiguredChannels } from "../../config/channel-lists.ts"
import { listChannelPlugins } from "../../config/channel-plugins.ts"
import {
  listInstalledExtensionPluginIds,
  listLoadPathPluginIds,
} from "../../plugins/catalog/installed-ids.ts"
import { getPackagePluginCatalog } from "../../plugins/catalog/package-catalog.ts"
import {
  alwaysAllowedPlugins,
  channelsWithoutPlugin,
  keptChannelPlugins,
  providerBoundPlugins,
} from "../../plugins/catalog/plugin-ids.ts"
import type { Say } from "../rule.ts"
import type { PluginRule, PluginSettings } from "./settings.ts"

/**
 * Removes missing plug-ins, and unneeded ones of the gateway's own, from the allowlist, and adds those that are needed.
 * Creates no list if the user has none.
 */
export const rebuildAllowList: PluginRule = async (plugins, say, config) => {
  const { allow } = plugins
  if (!allow) return
  const required = await listRequiredPlugins(plugins, config)
  // Shipped ids that aren't required drop out here without a message.
  const list = new Set([
    ...keepExternal(allow, plugins, say, config),
    ...allow.filter(id => required.includes(id)),
  ])

  const channels = listConfiguredChannels(config).filter(
    id => keptChannelPlugins.includes(id) || channelsWithoutPlugin.includes(id),
  )
  const needsPlugin = channels.some(id => keptChannelPlugins.includes(id))
  // An emptied list isn't refilled with required ids alone, as that would shut out everything
  // else. `["gone"]`, with no channel that needs a plug-in, ends as `[]`, which repairPlugins then
  // deletes, so all may load.
  if (list.size || (allow.length && needsPlugin)) {
    for (const id of channels.filter(id => !list.has(id))) {
      list.add(id)
      say(`Added configured channel "${id}" to plugins.allow`)
    }
    // Filtered only after the channels were added, so an id that is both isn't added or reported
    // twice.
    for (const id of required.filter(id => !list.has(id))) {
      list.add(id)
      say(`Preserved required bundled plugin "${id}" in plugins.allow`)
    }
  }
  plugins.allow = [...list]
}

/**
 * Returns the allowed plug-ins that the gateway doesn't ship, if they are installed, configured or about to be
 * installed.
 */
function keepExternal(allow: string[], { entries }: PluginSettings, say: Say, config: JsonObject): string[] {
  const { all } = getPackagePluginCatalog()
  // Any one of these sources is enough: an id with settings in `entries` stays even if it isn't
  // installed.
  const present = new Set([
    ...keptChannelPlugins,
    ...Object.keys(entries),
    ...listInstalledExtensionPluginIds(),
    ...listLoadPathPluginIds(config),
    ...listChannelPlugins(config),
  ])
  // Channel ids without a plug-in are left out silently; the caller adds them again if they are
  // configured.
  const external = allow.filter(id => !channelsWithoutPlugin.includes(id) && !all.has(id))
  for (const id of external.filter(id => !present.has(id))) {
    say(`Removed missing external plugin from plugins.allow: ${id}`)
  }
  return external.filter(id => present.has(id))
}

/** Returns the gateway's own plug-ins that are always needed, or that the user's providers or settings require. */
async function listRequiredPlugins({ entries }: PluginSettings, config: JsonObject): Promise<string[]> {
  const { all, enabledByDefault, manifestsById } = getPackagePluginCatalog()
  const active = await collectActiveProviderIds(config)
  // A plug-in that is enabled by default counts if its own id or one of its providers is active:
  // one with `providers: ["p"]` is required once `p` is. Those without any tie to a provider don't
  // qualify this way.
  const serving = enabledByDefault.filter(id => {
    const providers = manifestsById.get(id)?.providers ?? []
    const isForProviders = providers.length > 0 || providerBoundPlugins.includes(id)
    return isForProviders && [id, ...providers].some(provider => active.has(provider))
  })
  const switchedOn = [...all].filter(id => {
    const entry = entries[id]
    return isPlainObject(entry) && entry.enabled === true
  })
  // Even an always allowed id is dropped if this gateway's catalog lacks it.
  return [...new Set([...alwaysAllowedPlugins, ...serving, ...switchedOn])].filter(id => all.has(id))
}
