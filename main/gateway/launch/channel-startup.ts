import { logger } from "../../core/logger.ts"
import { readConfiguredChannels } from "../config/channel-lists.ts"

export interface ChannelStartup {
  skipChannels: boolean
  channelStartupSummary: string
}

/**
 * Without channels the gateway starts faster, so it skips them if none is configured. If the configuration can't be
 * read, it starts all channels that it finds.
 */
export async function resolveChannelStartupPolicy(): Promise<ChannelStartup> {
  try {
    const { channels } = await readConfiguredChannels()
    return channels.length
      ? { skipChannels: false, channelStartupSummary: `enabled(${channels.join(",")})` }
      : { skipChannels: true, channelStartupSummary: "skipped(no configured channels)" }
  } catch (error) {
    logger.warn("Failed to determine configured channels for gateway launch:", error)
    return { skipChannels: false, channelStartupSummary: "enabled(unknown)" }
  }
}
