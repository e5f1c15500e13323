import type { HostEventChannel, HostEventPayload } from "../../common/host-events.ts"
import { hostEventChannels } from "../../common/ipc-channels.ts"
import type { PageDefinition } from "../pages/page-definition.ts"
import { subscribeHostEvent } from "./host/subscribe-host-event.ts"

let subscribedPages: readonly PageDefinition[] = []

/** Calls `call` for every page. Never rejects: a page that fails doesn't affect the others. */
export async function callPages(call: (page: PageDefinition) => unknown): Promise<void> {
  const work = subscribedPages.map(async page => {
    try {
      await call(page)
    } catch (error) {
      console.warn(`The page "${page.path}" failed:`, error)
    }
  })
  await Promise.all(work)
}

/** Sends an event to the pages that subscribe to it. */
export const sendToPages = <Channel extends HostEventChannel>(
  channel: Channel,
  payload: HostEventPayload<Channel>,
) => callPages(({ on }) => on?.[channel]?.(payload))

/** Chat messages arrive on two channels. The gateway's router removes duplicates before it sends them to the pages. */
const routed: readonly string[] = [hostEventChannels.gateway.chatMessage]

/** Subscribes the pages to their events, and returns the function that unsubscribes them. */
export function subscribePages(pages: readonly PageDefinition[]): () => void {
  subscribedPages = pages
  const wanted = new Set(pages.flatMap(({ on }) => Object.keys(on ?? {}) as HostEventChannel[]))
  const unsubscribers = [...wanted]
    .filter(channel => !routed.includes(channel))
    .map(channel => subscribeHostEvent(channel, payload => sendToPages(channel, payload)))
  return () => {
    subscribedPages = []
    for (const unsubscribe of unsubscribers) unsubscribe()
  }
}
