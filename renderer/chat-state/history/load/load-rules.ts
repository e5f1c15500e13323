/**
 * The timeouts and retries for loading a session's history. A load is cold if it is the session's first on this
 * connection to the gateway, and not a quiet one.
 */

import type { GatewayStatus } from "../../../../common/gateway-status.ts"
import type { HistoryErrorKind } from "./error-kinds.ts"

/** Messages per request. If a response has this many, there may be older ones. */
export const historyPageSize = 200

const coldRequestMs = 35_000
const connectGraceMs = 30_000
const startupWindowMs = coldRequestMs + connectGraceMs
/** Milliseconds before each retry of a cold load. */
export const historyStartupRetryDelaysMs = [800, 2000, 4000, 8000]

/** Returns undefined for the default timeout of gateway calls. */
export const historyRpcTimeout = (isCold: boolean) => (isCold ? coldRequestMs : undefined)

/** Returns the milliseconds after which the page stops showing that it is loading. */
export function historyLoadingTimeout(isCold: boolean): number {
  if (!isCold) return 15_000
  const waits = historyStartupRetryDelaysMs.reduce((sum, delay) => sum + delay)
  return coldRequestMs * (historyStartupRetryDelaysMs.length + 1) + waits + 2000
}

/** Whether a retry may succeed, since the gateway is starting or has just started. */
export function shouldRetryHistoryLoad(
  status: GatewayStatus | null | undefined,
  kind: HistoryErrorKind | undefined,
  now = Date.now(),
): boolean {
  if (!status || !kind) return false
  if (kind === "gateway_startup" || status.state === "starting") return true
  if (status.state !== "running") return false
  return !status.connectedAt || now - status.connectedAt <= startupWindowMs
}

const historyMaxChars = 500_000

export const historyRequestParams = (sessionKey: string, limit: number, maxChars = historyMaxChars) => ({
  sessionKey,
  limit,
  maxChars,
})
