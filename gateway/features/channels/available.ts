import { basename } from "node:path"
import { activeRuns } from "../../agent/active-run.ts"
import { installedFolders } from "../plugins/folders.ts"
import { loadedPlugins, pluginFault } from "../plugins/loaded.ts"
import type { Channel } from "./channel.ts"
import { builtIn, channelName, findChannel } from "./list.ts"
import { noClient } from "./problems.ts"

/** The messenger, when it is built in or a loaded plug-in brings it. */
export const usableChannel = (id: string): Channel | undefined =>
  [...builtIn, ...loadedPlugins().flatMap(plugin => plugin.channels)].find(channel => channel.id === id)

/** Under which names the plug-in of a messenger can be installed. */
const pluginIds: Record<string, string[]> = { feishu: ["feishu-brantlix-plugin", "brantlix-lark"] }

/** Why no account of a messenger can be connected, whatever its settings are. */
export function whyUnusable(channelId: string): string | undefined {
  if (usableChannel(channelId)) return undefined
  if (!findChannel(channelId)) return noClient(channelId)
  const ids = pluginIds[channelId] ?? [channelId]
  const faults = ids.flatMap(id => pluginFault(id) ?? [])
  if (faults[0]) return faults[0]
  // It was installed after the start. QQ's is installed right before the next one.
  if (channelId === "qqbot" || installedFolders().some(folder => ids.includes(basename(folder))))
    return whyNotYet(channelId) ?? `${channelName(channelId)} connects once the gateway has restarted`
  return `The plug-in ${channelId} is not installed`
}

/** The application restarts the gateway for an account that this one can't connect, and lets the agents finish first. */
export const whyNotYet = (channelId: string): string | undefined =>
  activeRuns().length ? `${channelName(channelId)} connects once the working agents are done` : undefined
