import type { Channel } from "../features/channels/channel.ts"
import { findChannel } from "../features/channels/channel-list.ts"

/**
 * Returns one of the gateway's own messenger clients, for a plug-in to export: `export default { id, channels:
 * [channel("discord")] }`.
 */
export function channel(id: string): Channel {
  const found = findChannel(id)
  if (!found) throw new Error(`This gateway has no client for ${id}`)
  return found
}
