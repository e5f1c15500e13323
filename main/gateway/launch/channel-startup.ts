export interface ChannelStartup {
  skipChannels: boolean
  channelStartupSummary: string
}

/** Nobody here can tell yet which channels are configured, so the gateway starts all that it finds. */
export function resolveChannelStartupPolicy(): ChannelStartup {
  return { skipChannels: false, channelStartupSummary: "enabled(unknown)" }
}
