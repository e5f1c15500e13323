import { afterEach, beforeEach, expect, it, vi } from "vitest"
import { Reloads } from "./reloads.ts"
import { runningGateway } from "./testing/fake-gateway.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

it("two simultaneous restarts are merged, and one during the cooldown is dropped", async () => {
  const { seen, restarts } = runningGateway()
  const both = Promise.all([restarts.restart("a"), restarts.restart("b")])
  await vi.advanceTimersByTimeAsync(1000)
  await both
  await restarts.restart("too soon")
  expect(seen.starts).toBe(1)
  await vi.advanceTimersByTimeAsync(2500)
  restarts.restart("in time")
  await vi.advanceTimersByTimeAsync(1000)
  expect(seen.starts).toBe(2)
})

it("a restart during the cooldown still starts a gateway that was stopped meanwhile", async () => {
  const { core, seen, restarts } = runningGateway()
  const restartInASecond = async () => {
    restarts.restart()
    await vi.advanceTimersByTimeAsync(1000)
  }
  await restartInASecond()
  core.autoRecovery = false
  core.status.set({ state: "stopped" })
  await restartInASecond()
  expect(seen.starts).toBe(2)

  // The same if the stop has interrupted a start and is still in progress.
  core.autoRecovery = false
  core.status.set({ state: "starting" })
  await restartInASecond()
  expect(seen.starts).toBe(3)
})

it("a restart during a start follows it, unless the gateway was stopped meanwhile", async () => {
  const { core, seen, restarts } = runningGateway()
  seen.isStarting = true
  await restarts.restart()
  seen.isStarting = false
  restarts.flushDeferred("start:finally", "deferred_start_finally")
  await vi.advanceTimersByTimeAsync(5000)
  expect(seen.starts).toBe(1)

  seen.isStarting = true
  await restarts.restart()
  seen.isStarting = false
  core.autoRecovery = false
  restarts.flushDeferred("start:finally", "deferred_start_finally")
  await vi.advanceTimersByTimeAsync(5000)
  expect(seen.starts).toBe(1)
})

it("required restarts wait for the running one and its cooldown, and are merged", async () => {
  const { seen, restarts } = runningGateway()
  restarts.restart()
  for (const reason of ["a", "b", "c"]) restarts.scheduleRequired(reason)
  await vi.advanceTimersByTimeAsync(3400)
  expect(seen.starts).toBe(1)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(seen.starts).toBe(2)
})

it.for(["stopped", "running"] as const)(
  "a waiting required restart is dropped once the user stops the gateway (still %s)",
  async state => {
    const { core, seen, restarts } = runningGateway()
    restarts.restart()
    restarts.scheduleRequired("a")
    await vi.advanceTimersByTimeAsync(1500)
    core.autoRecovery = false
    core.status.set({ state })
    await vi.advanceTimersByTimeAsync(10_000)
    expect(seen.starts).toBe(1)
  },
)

it("a stop during a restart cancels it", async () => {
  const { core, seen, restarts } = runningGateway()
  const restarting = restarts.restart()
  core.epoch.bump("stop")
  await restarting
  expect(seen.starts).toBe(0)
})

it("a restart after a stop takes effect, even if an earlier restart is still running", async () => {
  const { core, seen, restarts } = runningGateway()
  restarts.restart()
  core.epoch.bump("stop")
  restarts.restart()
  await vi.advanceTimersByTimeAsync(1000)
  expect(seen.starts).toBe(1)
  expect(core.status.current.state).toBe("running")
})

it("a reload doesn't lead to another restart if one is requested right after it", async () => {
  vi.stubEnv("HOME", "/no such folder")
  vi.spyOn(process, "kill").mockReturnValue(true)
  const { core, seen, restarts, changes } = runningGateway()
  const reloads = new Reloads(Object.assign(core, { child: { pid: 7 } }), restarts, changes)
  await reloads.refreshPolicy()
  reloads.reload()
  await vi.advanceTimersByTimeAsync(1000)
  restarts.restart()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(seen.starts).toBe(1)
})
