import type { ChannelConnection, ChannelView } from "../../../../common/channel-accounts.ts"
import type { GatewayHealthSummary } from "../../../../common/gateway-health.ts"
import { gatewayInstance, hasNoGateway } from "../../../core/gateway-state.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { isPassing } from "../reason-text.ts"
import { useChannelsView } from "./view-store.ts"

export type ShownConnection = ChannelConnection | "connecting"

/** What was told of connections no longer holds: the gateway begins anew, and they with it. */
export function useIsConnecting(): boolean {
  const toldBy = useChannelsView(({ toldBy }) => toldBy)
  return useGatewayStore(gateway => {
    const { status } = gateway
    return !hasNoGateway(gateway) && (status.state !== "running" || toldBy !== gatewayInstance(status))
  })
}

/** What is not connected yet, soon after a start or a change, isn't lost. */
export function useShownConnection({ status, accounts }: ChannelView): ShownConnection {
  const isSettling = useChannelsView(({ settling }) => settling)
  const isWaiting = accounts.every(({ lastError }) => lastError && isPassing(lastError))
  return useIsConnecting() || isWaiting || (isSettling && status === "disconnected") ? "connecting" : status
}

/** The gateway's health where it is worth a word. What was told before it ran doesn't count. */
export function useTroubledHealth(): GatewayHealthSummary | undefined {
  const health = useChannelsView(({ view }) => view?.gatewayHealth)
  const isRunning = useGatewayStore(({ status }) => status.state === "running")
  const isStale = health?.state === "degraded" && health.reasons.includes("gateway_not_running")
  return isRunning && health && health.state !== "healthy" && !isStale ? health : undefined
}
