import { expect, test } from "vitest"
import type { GatewayState } from "../../../common/gateway-status.ts"
import { summarizeGatewayHealth } from "./gateway-health.ts"

const now = 1_000_000
const secondsAgo = (seconds: number) => now - seconds * 1000
const summarize = (state: GatewayState, misses = 0, failures = 0, okAt?: number, failedAt?: number) => {
  const { state: health, reasons } = summarizeGatewayHealth({
    status: { state },
    diagnostics: { consecutiveHeartbeatMisses: misses, consecutiveRpcFailures: failures },
    lastChannelsStatusOkAt: okAt,
    lastChannelsStatusFailureAt: failedAt,
    channelsStatusSnapshotAt: okAt,
    now,
  })
  return [health, ...reasons]
}

test.for([
  ["healthy without failures", summarize("running"), ["healthy"]],
  ["degraded after a failed start", summarize("error", 5, 5), ["degraded", "gateway_error"]],
  ["degraded while stopped", summarize("stopped", 5, 5), ["degraded", "gateway_not_running"]],
  ["degraded after some missed heartbeats", summarize("running", 3), ["degraded", "gateway_degraded"]],
  [
    "unresponsive after too many missed heartbeats",
    summarize("running", 4, 1),
    ["unresponsive", "gateway_unresponsive", "rpc_timeout"],
  ],
  [
    "healthy after a failure soon after a success",
    summarize("running", 0, 0, secondsAgo(70), secondsAgo(10)),
    ["healthy"],
  ],
  [
    "degraded after a failure long after a success",
    summarize("running", 0, 0, secondsAgo(130), secondsAgo(10)),
    ["degraded", "channels_status_timeout"],
  ],
  [
    "degraded after a failure without any success",
    summarize("running", 0, 0, undefined, secondsAgo(10)),
    ["degraded", "channels_status_timeout"],
  ],
  ["healthy after a failure long ago", summarize("running", 0, 0, undefined, secondsAgo(130)), ["healthy"]],
] as const)("the gateway's health: %s", ([_, found, expected]) => {
  expect(found).toEqual(expected)
})
