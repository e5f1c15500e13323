import type { EventEmitter } from "node:events"
import type {
  ChannelLoginChannel,
  HostEventArguments,
  HostEventChannel,
  HostEventPayload,
} from "../../common/host-events.ts"
import { getMainWindow } from "./main-window.ts"

/** Tells the page. Without a window the event is dropped. */
export function forwardToRenderer<Channel extends HostEventChannel | ChannelLoginChannel>(
  channel: Channel,
  ...payload: HostEventArguments<Channel>
): void {
  getMainWindow()?.webContents.send(channel, ...payload)
}

/** One row: this event of the emitter reaches the page on that channel, as `payload` makes it. */
export function forwardEvent<
  Events extends Record<keyof Events, unknown[]>,
  Event extends keyof Events & string,
  Channel extends HostEventChannel | ChannelLoginChannel,
>(
  emitter: EventEmitter<Events>,
  event: Event,
  channel: Channel,
  payload: (...values: Events[Event]) => HostEventPayload<Channel>,
): void {
  const listener = (...values: Events[Event]) =>
    getMainWindow()?.webContents.send(channel, payload(...values))
  emitter.on(event, listener as never)
}
