import { afterEach, beforeEach, expect, it, vi } from "vitest"
import { captureTelemetryEvent } from "../../../features/telemetry/telemetry.ts"
import { runningGateway } from "./testing/fake-gateway.ts"

vi.mock("../../../features/telemetry/telemetry.ts", () => ({ captureTelemetryEvent: vi.fn() }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it("the events of restarts contain only known reasons", async () => {
  const { restarts } = runningGateway()
  const restarted = restarts.restart("first")
  await vi.advanceTimersByTimeAsync(1000)
  await restarted
  await restarts.restart("api_key_sign_out")
  await restarts.restart("see /home/anna")
  const totals = (suppressed: number) => ({
    gateway_restart_executed_total: 1,
    gateway_restart_suppressed_total: suppressed,
    gateway_restart_circuit_open_until: 0,
  })
  const suppressed = { reason: "cooldown_active", retry_after_ms: 2500 }
  expect(vi.mocked(captureTelemetryEvent).mock.calls).toEqual([
    ["gateway_restart_executed", totals(0)],
    ["gateway_restart_suppressed", { ...suppressed, restart_reason: "api_key_sign_out", ...totals(1) }],
    ["gateway_restart_suppressed", { ...suppressed, restart_reason: "other", ...totals(2) }],
  ])
})
