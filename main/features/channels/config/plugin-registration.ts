import { isPlainObject, type JsonObject } from "../../../core/plain-object.ts"
import { listConfiguredChannels } from "../../../gateway/config/channel-lists.ts"
import { pluginIdOf } from "../../../gateway/config/channel-plugins.ts"
import { setAt, valueAt } from "../../../gateway/config/object-path.ts"
import { builtInChannels } from "../../../gateway/plugins/catalogue/id-sets.ts"
import {
  allowPlugin,
  enablePluginEntry,
  removeIdleSection,
  removePluginRegistrations,
} from "../../../gateway/plugins/catalogue/registrations.ts"
import { findPluginOfChannel, managedIdsOf } from "../../../gateway/plugins/managed-plugins.ts"
import type { Messenger } from "../messengers/messenger.ts"

/** Lets the gateway load what the channel needs. */
export function registerPlugin(config: JsonObject, { id: channelId, pluginEntry }: Messenger): void {
  const id = pluginIdOf(channelId)
  if (!id) return
  if (pluginEntry === "nothing" && !valueAt(config, `plugins.entries.${id}`)) allowPlugin(config, id)
  else enablePluginEntry(config, id)
  // Not before: a list of allowed plug-ins that is left empty goes, and then all are allowed.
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

/** Then its entry says whether the channel is on, not the channel itself. */
export const isSwitchedByPlugin = ({ pluginEntry }: Messenger) =>
  pluginEntry === "switch" || pluginEntry === "accounts"

export function repeatAccountsInPlugin(config: JsonObject, messenger: Messenger, channel: JsonObject): void {
  const entry = valueAt(config, `plugins.entries.${messenger.id}`)
  if (!isPlainObject(entry) || !isSwitchedByPlugin(messenger)) return
  // Older versions left them there for both.
  delete entry.accounts
  delete entry.defaultAccount
  if (messenger.pluginEntry !== "accounts") return
  const { accounts, defaultAccount } = structuredClone(channel)
  Object.assign(entry, { accounts, defaultAccount })
}

/** A list of allowed plug-ins names the channels too that need none. A list of these alone would say nothing. */
export function allowBuiltInChannels(config: JsonObject): void {
  const allowed = valueAt(config, "plugins.allow")
  if (!Array.isArray(allowed)) return
  const plugins = allowed.filter(id => !builtInChannels.includes(id))
  const channels = listConfiguredChannels(config).filter(id => builtInChannels.includes(id))
  if (plugins.length) {
    setAt(config, "plugins.allow", [...plugins, ...channels])
  } else {
    delete (config.plugins as JsonObject).allow
    removeIdleSection(config)
  }
}
