import type { EventEmitter } from "node:events"
import type {
  ChannelLoginChannel,
  HostEventArguments,
  HostEventChannel,
} from "../../../common/host-events.ts"
import { getMainWindow } from "../window/main-window.ts"
import { sendToPage } from "./send-to-page.ts"

/**
 * Sends an event to the page of the main window. The event is dropped without a window and, unless `queuedChannels` has
 * its channel, while the page loads. Modules of the chat get this function as their `sendToPage`.
 */
export function forwardToRenderer<Channel extends HostEventChannel | ChannelLoginChannel>(
  channel: Channel,
  ...payload: HostEventArguments<Channel>
): void {
  sendToPage(getMainWindow(), channel, ...payload)
}

/** Forwards one event of an emitter to the page. `payload` converts the event's values. */
export function forwardEvent<
  Events extends Record<keyof Events, unknown[]>,
  Event extends keyof Events & string,
  Channel extends HostEventChannel | ChannelLoginChannel,
>(
  emitter: EventEmitter<Events>,
  event: Event,
  channel: Channel,
  payload: (...values: Events[Event]) => HostEventArguments<Channel>[0],
): void {
  const listener = (...values: Events[Event]) =>
    forwardToRenderer(channel, ...([payload(...values)] as HostEventArguments<Channel>))
  emitter.on(event, listener as never)
}
