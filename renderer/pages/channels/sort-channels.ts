import type { ChannelView } from "../../../common/channel-accounts.ts"
import { getPrimaryChannelTypes } from "./catalog.ts"

/** The messengers that are offered come first, as they are offered; the others stay as they came. */
export function inOfferedOrder(channels: readonly ChannelView[]): ChannelView[] {
  const offered = getPrimaryChannelTypes().flatMap(type => channels.filter(one => one.channelType === type))
  return [...offered, ...channels.filter(channel => !offered.includes(channel))]
}
