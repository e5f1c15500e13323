import type { HostEventChannel, HostEventPayload } from "../../common/host-events.ts"
import { hostEventChannels } from "../../common/ipc-channels.ts"
import type { Page } from "../pages/page.ts"
import { subscribeHostEvent } from "./host/subscribe-host-event.ts"

let followers: readonly Page[] = []

/** Asks every page to do something. One that fails disturbs no other. */
export async function tellPages(tell: (page: Page) => unknown): Promise<void> {
  const work = followers.map(async page => {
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
) => tellPages(({ on }) => on?.[channel]?.(payload))

/** Chat messages come on two ways; the gateway's router hands each over once. */
const routed: readonly string[] = [hostEventChannels.gateway.chatMessage]

/** From now on these pages hear what they want to. Answers how it ends. */
export function followPageEvents(pages: readonly Page[]): () => void {
  followers = pages
  const wanted = new Set(pages.flatMap(({ on }) => Object.keys(on ?? {}) as HostEventChannel[]))
  const ends = [...wanted]
    .filter(channel => !routed.includes(channel))
    .map(channel => subscribeHostEvent(channel, payload => sendToPages(channel, payload)))
  return () => {
    followers = []
    for (const end of ends) end()
  }
}
