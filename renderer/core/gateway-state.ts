import type { GatewayStatus } from "../../common/gateway-status.ts"
import { messageText } from "./translate-message.ts"

export const isGatewayTransitioning = (status: GatewayStatus) =>
  status.state === "starting" || status.state === "reconnecting"

/** It answers, but its subsystems are still loading. A gateway that doesn't say so counts as ready. */
export const isGatewayWarmingUp = (status: GatewayStatus) =>
  status.state === "running" && status.gatewayReady === false

export const isGatewayReady = (status: GatewayStatus) =>
  status.state === "running" && status.gatewayReady !== false

/** Tells one gateway process and one connection to it from the next. */
export const gatewayInstance = ({ pid, connectedAt, port }: GatewayStatus) =>
  [pid ?? "none", connectedAt ?? "none", port].join(":")

interface GatewayRecord {
  status: GatewayStatus
  /** The status has been asked for. */
  isInitialized: boolean
  lastError: string | null
}

export const hasNoGateway = ({ isInitialized, status: { state } }: GatewayRecord) =>
  isInitialized && (state === "stopped" || state === "error")

/** Why it is away. The reason stays in the status when it runs again, so it doesn't count for a new start. */
export function gatewayFailure({ status, lastError }: GatewayRecord): string | undefined {
  const { state, error, reconnectAttempts } = status
  const isAway = state === "error" || state === "reconnecting" || (state === "starting" && reconnectAttempts)
  // What kept it from being started at all is in no status.
  const reason = state === "stopped" ? lastError : isAway && error
  return reason ? failureReason(reason) : undefined
}

/** "Failed to reconnect after maximum attempts: Gateway process exited before becoming ready" is two reasons. */
export const failureReason = (told: string): string =>
  told
    .replace(/^Error: /, "")
    .split(": ")
    .map(messageText)
    .join(": ")
