import { afterEach, beforeEach, expect, it, vi } from "vitest"
import type { GatewayCore } from "../core.ts"
import { GatewayLifecycleController } from "../lifecycle-epoch.ts"
import { GatewayStatusHolder } from "../status-holder.ts"
import { StartupStderr } from "../stderr-log.ts"
import { gatewayTimings } from "../timings.ts"
import type { StartSteps } from "./start-attempts.ts"
import { StartFlow } from "./start-flow.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A start that hangs at its first step, and a gateway that takes a second to stop. */
function hangingStart() {
  const core = {
    timings: gatewayTimings,
    epoch: new GatewayLifecycleController(),
    status: new GatewayStatusHolder(18789, { emitStatus() {}, onTransition() {} }),
    child: { forgetSpawnSummary() {} },
    deviceIdentity: {},
  } as unknown as GatewayCore
  const stop = async () => {
    core.epoch.bump("stop")
    await new Promise(resolve => setTimeout(resolve, 1000))
    core.status.set({ state: "stopped" })
  }
  const steps = {
    timings: gatewayTimings,
    stderr: new StartupStderr(),
    findExistingGateway: () => new Promise(() => {}),
  } as unknown as StartSteps
  const flow = new StartFlow(core, {
    readiness: { reset() {} } as never,
    reconnect: { cancel: () => false, resetAttempts() {}, attempts: 0 } as never,
    restarts: { flushDeferred() {} } as never,
    reloads: { refreshPolicy: async () => {} } as never,
    stopping: { stop } as never,
    backgroundTasks: [],
    buildSteps: () => steps,
  })
  return { core, flow, stop }
}

it("a start that times out is aborted, and the error names its step", async () => {
  const { core, flow } = hangingStart()
  const outcome = flow.start().catch((error: Error) => error.message)
  await vi.advanceTimersByTimeAsync(121_000)
  expect(await outcome).toBe("Gateway startup timed out after 120000ms during start/find-existing")
  expect(core.status.current.state).toBe("error")
  expect(core.autoRecovery).toBe(false)
})

it("if the user stops the gateway while a timed-out start is aborted, it ends as stopped", async () => {
  const { core, flow, stop } = hangingStart()
  const outcome = flow.start().catch((error: Error) => error.message)
  await vi.advanceTimersByTimeAsync(120_500)
  stop()
  await vi.advanceTimersByTimeAsync(1000)
  expect(await outcome).toBeUndefined()
  expect(core.status.current.state).toBe("stopped")
})
