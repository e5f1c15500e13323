import { useChannelsView } from "./view-store.ts"

/** Messengers connect one after the other. The first time they are asked themselves. */
const delaysMs = [1200, 2600, 4500, 7000, 10_500]
/** The last answer is there by then. */
const settledMs = 12_000
let timers: ReturnType<typeof setTimeout>[] = []

/** Looks again and again for a while how the connections do: the gateway begins anew, or an account was saved. */
export function followConnections(): void {
  endFollowing()
  const { load } = useChannelsView.getState()
  useChannelsView.setState({ settling: true })
  timers = delaysMs.map((delay, index) => setTimeout(() => load({ probe: index === 0 }), delay))
  timers.push(setTimeout(endFollowing, settledMs))
}

export function endFollowing(): void {
  for (const timer of timers) clearTimeout(timer)
  useChannelsView.setState({ settling: false })
}
