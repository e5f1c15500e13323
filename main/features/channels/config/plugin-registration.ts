import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { listConfiguredChannels } from "../../../gateway/config/channel-lists.ts"
import { pluginIdOf } from "../../../gateway/config/channel-plugins.ts"
import { setAt, valueAt } from "../../../gateway/config/object-path.ts"
import { channelsWithoutPlugin } from "../../../gateway/plugins/catalog/plugin-ids.ts"
import {
  allowPlugin,
  enablePluginEntry,
  removeIdleSection,
  removePluginRegistrations,
} from "../../../gateway/plugins/catalog/registrations.ts"
import { findPluginOfChannel, managedIdsOf } from "../../../gateway/plugins/managed-plugins.ts"
import type { Messenger } from "../messengers/messenger.ts"

/** Makes the gateway load the plug-in that a channel needs. */
export function registerPlugin(config: JsonObject, { id: channelId, pluginEntry }: Messenger): void {
  const id = pluginIdOf(channelId)
  if (!id) return
  if (pluginEntry === "nothing" && !valueAt(config, `plugins.entries.${id}`)) allowPlugin(config, id)
  else enablePluginEntry(config, id)
  // Comes after the plug-in was allowed: an empty allowlist is removed, and without a list all plug-ins are allowed.
  removePluginRegistrations(
    config,
    idsOfPlugin(channelId).filter(other => other !== id),
  )
  if (valueAt(config, "plugins.enabled") === false) setAt(config, "plugins.enabled", true)
}

export const unregisterPlugin = (config: JsonObject, channelId: string) =>
  removePluginRegistrations(config, idsOfPlugin(channelId))

function idsOfPlugin(channelId: string): string[] {
  const plugin = findPluginOfChannel(channelId)
  return plugin ? managedIdsOf(plugin) : []
}

/** Whether a channel is enabled and disabled in the entry of its plug-in, and not in its own settings. */
export const isSwitchedByPlugin = ({ pluginEntry }: Messenger) =>
  pluginEntry === "switch" || pluginEntry === "accounts"

export function copyAccountsToPlugin(config: JsonObject, messenger: Messenger, channel: JsonObject): void {
  const entry = valueAt(config, `plugins.entries.${messenger.id}`)
  if (!isPlainObject(entry) || !isSwitchedByPlugin(messenger)) return
  // Older versions wrote the accounts into this entry even if it is only a "switch".
  delete entry.accounts
  delete entry.defaultAccount
  if (messenger.pluginEntry !== "accounts") return
  const { accounts, defaultAccount } = structuredClone(channel)
  Object.assign(entry, { accounts, defaultAccount })
}

/**
 * Updates the built-in channels in the allowlist of plug-ins, which must name them although they need none. If no
 * plug-in is on the list, it is removed.
 */
export function allowBuiltInChannels(config: JsonObject): void {
  const allowed = valueAt(config, "plugins.allow")
  if (!Array.isArray(allowed)) return
  const plugins = allowed.filter(id => !channelsWithoutPlugin.includes(id))
  const channels = listConfiguredChannels(config).filter(id => channelsWithoutPlugin.includes(id))
  if (plugins.length) {
    setAt(config, "plugins.allow", [...plugins, ...channels])
  } else {
    delete (config.plugins as JsonObject).allow
    removeIdleSection(config)
  }
}
