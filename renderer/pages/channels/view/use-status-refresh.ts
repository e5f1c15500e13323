import { useEffect } from "react"
import { hasNoGateway } from "../../../core/gateway-state.ts"
import { hostEvents } from "../../../core/host/host-events.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { pollConnections, stopPolling } from "./poll-connections.ts"
import { throttle } from "./throttle.ts"
import { useChannelsView } from "./view-store.ts"

const eventIntervalMs = 2000
/** Milliseconds. Polls as well, since no event reports a gateway that becomes unresponsive. */
const pollIntervalMs = 60_000

/** Keeps the view up to date while the page is shown. */
export function useStatusRefresh(): void {
  useEffect(() => {
    const { view, load } = useChannelsView.getState()
    // The configuration is available immediately, while the gateway may take long to respond.
    if (!view) load({ configOnly: true })
    load()
    useAgentsStore.getState().fetchAgents()

    const throttledLoad = throttle(load, eventIntervalMs)
    const pollTimer = setInterval(() => document.hidden || load(), pollIntervalMs)
    const cleanups = [
      hostEvents.onGatewayChannelStatus(throttledLoad.trigger),
      throttledLoad.cancel,
      () => clearInterval(pollTimer),
      useGatewayStore.subscribe((gateway, before) => {
        if (gateway.status.state === before.status.state) return
        if (gateway.status.state === "running") pollConnections()
        else if (hasNoGateway(gateway)) load()
      }),
      stopPolling,
    ]
    return () => {
      for (const cleanUp of cleanups) cleanUp()
    }
  }, [])
}
