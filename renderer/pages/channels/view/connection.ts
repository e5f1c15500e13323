import type { ChannelConnection, ChannelView } from "../../../../common/channel-accounts.ts"
import type { GatewayHealthSummary } from "../../../../common/gateway-health.ts"
import { gatewayInstance, hasNoGateway } from "../../../core/gateway-state.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { waitsForAgents } from "../reason-text.ts"
import { useChannelsView } from "./view-store.ts"

export type ShownConnection = ChannelConnection | "connecting"

/**
 * Whether the messengers are still connecting: the gateway is starting, or the view isn't from its current process and
 * connection.
 */
export function useIsConnecting(): boolean {
  const reportedBy = useChannelsView(({ reportedBy }) => reportedBy)
  return useGatewayStore(gateway => {
    const { status } = gateway
    return !hasNoGateway(gateway) && (status.state !== "running" || reportedBy !== gatewayInstance(status))
  })
}

/** Returns the state to show. Soon after a start or a change, "disconnected" only means that it isn't connected yet. */
export function useShownConnection({ status, accounts }: ChannelView): ShownConnection {
  const isPolling = useChannelsView(view => view.isPolling)
  const isWaiting = accounts.every(({ lastError }) => lastError && waitsForAgents(lastError))
  return useIsConnecting() || isWaiting || (isPolling && status === "disconnected") ? "connecting" : status
}

/** Returns the gateway's health if there is a problem. Ignores a report from before the gateway ran. */
export function useTroubledHealth(): GatewayHealthSummary | undefined {
  const health = useChannelsView(({ view }) => view?.gatewayHealth)
  const isRunning = useGatewayStore(({ status }) => status.state === "running")
  const isStale = health?.state === "degraded" && health.reasons.includes("gateway_not_running")
  return isRunning && health && health.state !== "healthy" && !isStale ? health : undefined
}
