import type {
  GatewayDiagnostics,
  GatewayHealthReason,
  GatewayHealthState,
  GatewayHealthSummary,
} from "../../../common/gateway-health.ts"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type { ChannelsStatusTimes } from "./status-cache.ts"

const recentlyMs = 120_000
const missesUntilUnresponsive = 4

interface Observations extends ChannelsStatusTimes {
  status: Pick<GatewayStatus, "state">
  diagnostics: GatewayDiagnostics
  now?: number
}

/** Summarises how reliable the gateway's reports are at the moment. */
export function summarizeGatewayHealth(observed: Observations): GatewayHealthSummary {
  const { diagnostics, lastChannelsStatusOkAt, lastChannelsStatusFailureAt } = observed
  const reasons = findReasons(observed)
  return {
    state: stateFor(reasons),
    reasons,
    consecutiveHeartbeatMisses: diagnostics.consecutiveHeartbeatMisses,
    lastAliveAt: diagnostics.lastAliveAt,
    lastRpcSuccessAt: diagnostics.lastRpcSuccessAt,
    lastRpcFailureAt: diagnostics.lastRpcFailureAt,
    lastRpcFailureMethod: diagnostics.lastRpcFailureMethod,
    lastChannelsStatusOkAt,
    lastChannelsStatusFailureAt,
  }
}

function findReasons({ status, diagnostics, now = Date.now(), ...times }: Observations) {
  if (status.state === "error") return ["gateway_error" as const]
  if (status.state !== "running") return ["gateway_not_running" as const]
  const { consecutiveHeartbeatMisses: misses, consecutiveRpcFailures } = diagnostics
  const reasons: GatewayHealthReason[] = []
  // The manager reports no fewer than four misses. "gateway_degraded" is for one that reports the first as well.
  if (misses > 0)
    reasons.push(misses >= missesUntilUnresponsive ? "gateway_unresponsive" : "gateway_degraded")
  if (consecutiveRpcFailures > 0) reasons.push("rpc_timeout")
  if (isWithoutChannelsStatus(times, now)) reasons.push("channels_status_timeout")
  return reasons
}

/**
 * Whether the last request for the channels' status failed recently, and the last good response is too old to replace
 * it.
 */
function isWithoutChannelsStatus(times: ChannelsStatusTimes, now: number): boolean {
  const { lastChannelsStatusOkAt: okAt = 0, lastChannelsStatusFailureAt: failedAt = 0 } = times
  const isRecent = (moment = 0) => now - moment <= recentlyMs
  return failedAt > okAt && isRecent(failedAt) && !isRecent(times.channelsStatusSnapshotAt)
}

function stateFor(reasons: GatewayHealthReason[]): GatewayHealthState {
  if (reasons.includes("gateway_unresponsive")) return "unresponsive"
  return reasons.length ? "degraded" : "healthy"
}
