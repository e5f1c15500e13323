import type { ChannelView } from "../../../common/channel-accounts.ts"
import { getPrimaryChannelTypes } from "./catalog.ts"

/**
 * Sorts the channels in the order in which messengers are offered. Those that aren't offered come last, in their
 * original order.
 */
export function sortChannels(channels: readonly ChannelView[]): ChannelView[] {
  const offered = getPrimaryChannelTypes().flatMap(type => channels.filter(one => one.channelType === type))
  return [...offered, ...channels.filter(channel => !offered.includes(channel))]
}
