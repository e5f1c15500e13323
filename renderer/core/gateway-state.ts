import type { GatewayStatus } from "../../common/gateway-status.ts"
import { translateMessage } from "./translate-message.ts"

export const isGatewayTransitioning = (status: GatewayStatus) =>
  status.state === "starting" || status.state === "reconnecting"

/** Whether the gateway responds, but is still loading its subsystems. One that doesn't report this counts as ready. */
export const isGatewayWarmingUp = (status: GatewayStatus) =>
  status.state === "running" && status.gatewayReady === false

/** Whether the gateway runs and isn't warming up. */
export const isGatewayReady = (status: GatewayStatus) =>
  status.state === "running" && status.gatewayReady !== false

/** Returns an id that changes with each gateway process, and with each connection to it. */
export const gatewayInstance = ({ pid, connectedAt, port }: GatewayStatus) =>
  [pid ?? "none", connectedAt ?? "none", port].join(":")

interface GatewayRecord {
  status: GatewayStatus
  /** False until the status has first been received. */
  isInitialized: boolean
  lastError: string | null
}

/** Whether the gateway has stopped or failed, and isn't starting again. */
export const hasNoGateway = ({ isInitialized, status: { state } }: GatewayRecord) =>
  isInitialized && (state === "stopped" || state === "error")

/**
 * Returns why the gateway isn't running, or undefined. The status keeps its last `error`, which doesn't apply while the
 * gateway runs, nor during a new start.
 */
export function gatewayFailure({ status, lastError }: GatewayRecord): string | undefined {
  const { state, error, reconnectAttempts } = status
  const isAway = state === "error" || state === "reconnecting" || (state === "starting" && reconnectAttempts)
  // If the start never began, only `lastError` holds the reason.
  const reason = state === "stopped" ? lastError : isAway && error
  return reason ? translateFailure(reason) : undefined
}

/**
 * Translates why the gateway isn't running. Unlike `translateMessage`, translates each part on its own, as in "Failed
 * to reconnect after maximum attempts: Gateway process exited".
 */
export const translateFailure = (reason: string): string =>
  reason
    .replace(/^Error: /, "")
    .split(": ")
    .map(translateMessage)
    .join(": ")
