import { hostEventChannels } from "../../common/channels.ts"
import type { HostEventChannel, HostEventPayload } from "../../common/host-events.ts"
import { pages as allPages } from "../pages/index.ts"
import type { Page } from "../pages/page.ts"
import { subscribeHostEvent } from "./host/subscribe-host-event.ts"

/** Asks every page to do something. One that fails disturbs no other. */
export async function tellPages(tell: (page: Page) => unknown, pages = allPages): Promise<void> {
  const work = pages.map(async page => {
    try {
      await tell(page)
    } catch (error) {
      console.warn(`The page "${page.path}" could not follow:`, error)
    }
  })
  await Promise.all(work)
}

/** Hands an event to the pages that want to hear it. */
export const sendToPages = <Channel extends HostEventChannel>(
  channel: Channel,
  payload: HostEventPayload<Channel>,
  pages = allPages,
) => tellPages(({ on }) => on?.[channel]?.(payload), pages)

/** Chat messages come on two ways; the gateway's router hands each over once. */
const routed: readonly string[] = [hostEventChannels.gateway.chatMessage]

/** Answers how it ends. */
export function followPageEvents(pages = allPages): () => void {
  const wanted = new Set(pages.flatMap(({ on }) => Object.keys(on ?? {}) as HostEventChannel[]))
  const ends = [...wanted]
    .filter(channel => !routed.includes(channel))
    .map(channel => subscribeHostEvent(channel, payload => sendToPages(channel, payload, pages)))
  return () => {
    for (const end of ends) end()
  }
}
