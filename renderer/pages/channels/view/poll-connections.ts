import { useChannelsView } from "./view-store.ts"

/** Milliseconds. Messengers connect one after the other. Only the first poll has the gateway ask them. */
const delaysMs = [1200, 2600, 4500, 7000, 10_500]
/** Milliseconds. The last response has usually arrived by then. */
const pollDurationMs = 12_000
let timers: ReturnType<typeof setTimeout>[] = []

/** Polls the connections for a while, after the gateway has started or an account was saved. */
export function pollConnections(): void {
  stopPolling()
  const { load } = useChannelsView.getState()
  useChannelsView.setState({ isPolling: true })
  timers = delaysMs.map((delay, index) => setTimeout(() => load({ probe: index === 0 }), delay))
  timers.push(setTimeout(stopPolling, pollDurationMs))
}

export function stopPolling(): void {
  for (const timer of timers) clearTimeout(timer)
  useChannelsView.setState({ isPolling: false })
}
