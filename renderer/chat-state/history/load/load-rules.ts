import type { GatewayStatus } from "../../../../common/gateway-status.ts"
import type { HistoryErrorKind } from "./error-kinds.ts"

/** How long a session's history may take. A load is cold when it is the session's first on this gateway connection. */

/** How many messages one request brings. As many may have more before them. */
export const historyPageSize = 200

const coldRequestMs = 35_000
const connectGraceMs = 30_000
const startupWindowMs = coldRequestMs + connectGraceMs
/** The waits before the second attempt of a cold load and the ones after it. */
export const historyStartupRetryDelaysMs = [800, 2000, 4000, 8000]

/** Without a limit of its own a request has that of every gateway call. */
export const historyRpcTimeout = (isCold: boolean) => (isCold ? coldRequestMs : undefined)

/** After this the page stops to show that it loads. */
export function historyLoadingTimeout(isCold: boolean): number {
  if (!isCold) return 15_000
  const waits = historyStartupRetryDelaysMs.reduce((sum, delay) => sum + delay)
  return coldRequestMs * (historyStartupRetryDelaysMs.length + 1) + waits + 2000
}

/** A gateway that has just started may answer the next time. */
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
