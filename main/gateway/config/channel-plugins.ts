import type { JsonObject } from "../../core/plain-object.ts"
import { findInstalledFeishuPluginId } from "../plugins/catalogue/installed-ids.ts"
import { findPluginOfChannel } from "../plugins/managed-plugins.ts"
import { listConfiguredChannels } from "./channel-lists.ts"
import { valueAt } from "./object-path.ts"

/** The plug-ins without which the configured channels can't be reached. */
export function listChannelPlugins(config: JsonObject): string[] {
  return listConfiguredChannels(config).flatMap(channel => pluginIdOf(channel) ?? [])
}

/** Under which id the plug-in of a channel is to be loaded; nothing for a channel that needs none. */
export function pluginIdOf(channel: string): string | undefined {
  const installed = channel === "feishu" ? findInstalledFeishuPluginId() : undefined
  return installed ?? findPluginOfChannel(channel)?.id
}

/**
 * Allows them, and answers those that weren't. The gateway loads only the plug-ins that the list names; without a list
 * it loads all, so none is begun.
 */
export function allowChannelPlugins(config: JsonObject): string[] {
  const allowed = valueAt(config, "plugins.allow")
  if (!Array.isArray(allowed)) return []
  const missing = listChannelPlugins(config).filter(id => !allowed.includes(id))
  allowed.push(...missing)
  return missing
}
