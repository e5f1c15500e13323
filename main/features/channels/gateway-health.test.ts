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
  ["all is well", summarize("running"), ["healthy"]],
  ["failed start", summarize("error", 5, 5), ["degraded", "gateway_error"]],
  ["stopped", summarize("stopped", 5, 5), ["degraded", "gateway_not_running"]],
  ["some misses", summarize("running", 3), ["degraded", "gateway_degraded"]],
  ["too many", summarize("running", 4, 1), ["unresponsive", "gateway_unresponsive", "rpc_timeout"]],
  ["a failure, bridged", summarize("running", 0, 0, secondsAgo(70), secondsAgo(10)), ["healthy"]],
  [
    "a failure, no longer bridged",
    summarize("running", 0, 0, secondsAgo(130), secondsAgo(10)),
    ["degraded", "channels_status_timeout"],
  ],
  [
    "a failure and never an answer",
    summarize("running", 0, 0, undefined, secondsAgo(10)),
    ["degraded", "channels_status_timeout"],
  ],
  ["a failure long ago", summarize("running", 0, 0, undefined, secondsAgo(130)), ["healthy"]],
] as const)("%s", ([_, found, expected]) => {
  expect(found).toEqual(expected)
})
