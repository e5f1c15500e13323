import { toChannelType } from "../../../common/channel-types.ts"

export type ChannelStatus = "connected" | "connecting" | "disconnected" | "error"

export interface ChannelsReceiver {
  getState(): {
    channels: { id: string; type: string }[]
    updateChannel(id: string, changes: { status: ChannelStatus }): void
    scheduleAutoReconnect(id: string): void
    clearAutoReconnect(id: string): void
  }
}

const statuses: Record<string, ChannelStatus> = {
  connected: "connected",
  running: "connected",
  connecting: "connecting",
  starting: "connecting",
  error: "error",
  failed: "error",
}

/** Applies a messaging channel's status from the gateway. Schedules a reconnect if the connection was lost. */
export function applyChannelStatus(
  store: ChannelsReceiver,
  event: { channelId?: unknown; status?: unknown },
) {
  const { channels, updateChannel, scheduleAutoReconnect, clearAutoReconnect } = store.getState()
  const channel = channels.find(({ type }) => type === toChannelType(String(event.channelId)))
  if (!channel) return
  const status = statuses[String(event.status)] ?? "disconnected"
  updateChannel(channel.id, { status })
  if (status === "disconnected" || status === "error") scheduleAutoReconnect(channel.id)
  else clearAutoReconnect(channel.id)
}
