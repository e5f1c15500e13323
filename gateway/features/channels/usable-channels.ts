import { basename } from "node:path"
import { activeRuns } from "../../agent/active-run.ts"
import { loadedPlugins, pluginFault } from "../plugins/loaded-plugins.ts"
import { installedPluginFolders } from "../plugins/plugin-folders.ts"
import type { Channel } from "./channel.ts"
import { builtInChannels, channelName, findChannel } from "./channel-list.ts"
import { noClient } from "./problems.ts"

/** Returns a messenger if it is built in or part of a loaded plug-in, and otherwise undefined. */
export const usableChannel = (id: string): Channel | undefined =>
  [...builtInChannels, ...loadedPlugins().flatMap(plugin => plugin.channels)].find(
    channel => channel.id === id,
  )

/** The ids of a messenger's plug-ins, if they differ from its own. */
const pluginIds: Record<string, string[]> = { feishu: ["feishu-brantlix-plugin", "brantlix-lark"] }

/** Returns why no account of a messenger can be connected, whatever its settings are, or undefined. */
export function whyUnusable(channelId: string): string | undefined {
  if (usableChannel(channelId)) return undefined
  if (!findChannel(channelId)) return noClient(channelId)
  const ids = pluginIds[channelId] ?? [channelId]
  const faults = ids.flatMap(id => pluginFault(id) ?? [])
  if (faults[0]) return faults[0]
  // The plug-in was installed after the gateway's start. That of QQ is only installed right before the next start.
  if (channelId === "qqbot" || installedPluginFolders().some(folder => ids.includes(basename(folder))))
    return whyRestartWaits(channelId) ?? `${channelName(channelId)} connects once the gateway has restarted`
  return `The plug-in ${channelId} is not installed`
}

/**
 * Returns a text for an account that can't be connected before the gateway restarts, or undefined if no agent is
 * working. The application restarts the gateway for such an account, but lets the agents finish first.
 */
export const whyRestartWaits = (channelId: string): string | undefined =>
  activeRuns().length ? `${channelName(channelId)} connects once the working agents are done` : undefined
