import type { EventListener } from "../../../common/bridge.ts"
import type { HostEventPayload, PageEventChannel } from "../../../common/host-events.ts"
import "./bridge.ts"

/** Subscribes to a channel, and returns the function that unsubscribes. */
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
