import type { JsonObject } from "../../../common/plain-object.ts"
import { findInstalledFeishuPluginId } from "../plugins/catalog/installed-ids.ts"
import { findPluginOfChannel } from "../plugins/managed-plugins.ts"
import { listConfiguredChannels } from "./channel-lists.ts"
import { valueAt } from "./object-path.ts"

/** Lists the plug-ins that the configured channels need. */
export function listChannelPlugins(config: JsonObject): string[] {
  return listConfiguredChannels(config).flatMap(channel => pluginIdOf(channel) ?? [])
}

/** Returns the id under which the gateway loads a channel's plug-in, or undefined if the channel needs none. */
export function pluginIdOf(channel: string): string | undefined {
  const installed = channel === "feishu" ? findInstalledFeishuPluginId() : undefined
  return installed ?? findPluginOfChannel(channel)?.id
}

/**
 * Adds missing channel plug-ins to the allowlist, and returns their ids. The gateway loads only the plug-ins on the
 * list, but all of them if there is no list, so none is created.
 */
export function allowChannelPlugins(config: JsonObject): string[] {
  const allowed = valueAt(config, "plugins.allow")
  if (!Array.isArray(allowed)) return []
  const missing = listChannelPlugins(config).filter(id => !allowed.includes(id))
  allowed.push(...missing)
  return missing
}
