import type { EventListener } from "../../../common/bridge.ts"
import type { HostEventPayload, PageEventChannel } from "../../../common/host-events.ts"
import "./bridge.ts"

/** Calls back at each event of the channel, until the answered function is called. */
export function subscribeHostEvent<Channel extends PageEventChannel>(
  channel: Channel,
  callback: (payload: HostEventPayload<Channel>) => void,
): () => void {
  const ipc = window.desktopBridge?.ipc
  if (!ipc?.on) {
    console.warn(`[host-events] IPC unavailable for ${channel}`)
    return () => {}
  }
  const unsubscribe = ipc.on(channel, callback as EventListener)
  return unsubscribe ?? (() => ipc.off(channel))
}
