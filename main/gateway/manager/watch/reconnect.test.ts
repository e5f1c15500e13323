/*
 * Runs whole series of reconnections on fake timers, with a start function that fails each time.
 * The message of the error decides whether a series goes on.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest"
import type { GatewayCore } from "../core.ts"
import { GatewayLifecycleController } from "../lifecycle-epoch.ts"
import { GatewayStatusHolder } from "../status-holder.ts"
import { Reconnect } from "./reconnect.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function lostGateway(start: () => Promise<void>) {
  const core = {
    autoRecovery: true,
    epoch: new GatewayLifecycleController(),
    status: new GatewayStatusHolder(18789, { emitStatus() {}, onTransition() {} }),
  } as unknown as GatewayCore
  const limits = { maxAttempts: 10, baseDelay: 1000, maxDelay: 30_000 }
  return { core, reconnect: new Reconnect(core, limits, start) }
}

it("reconnecting is tried ten times with exponential backoff, and then fails", async () => {
  const begun = Date.now()
  const attempts: number[] = []
  const { core, reconnect } = lostGateway(async () => {
    // The fake timers move Date.now as well, so this is the number of seconds since the first
    // scheduling.
    attempts.push((Date.now() - begun) / 1000)
    throw new Error("connect ECONNREFUSED")
  })
  reconnect.schedule()
  await vi.runAllTimersAsync()
  // The delays are 1, 2, 4, 8 and 16 seconds, then five times the maximum of 30, and the list
  // holds their running sums.
  expect(attempts).toEqual([1, 3, 7, 15, 31, 61, 91, 121, 151, 181])
  expect(core.status.current).toMatchObject({
    state: "error",
    error: "Failed to reconnect after maximum attempts: connect ECONNREFUSED",
    reconnectAttempts: 10,
  })
})

it("reconnecting ends with a start or a stop, and with an error that can't be retried", async () => {
  const start = vi.fn(async () => {
    throw new Error("Brantlix package not found at: /x")
  })
  const { core, reconnect } = lostGateway(start)
  reconnect.schedule()
  // The timer still fires, but finds another epoch than the one it was scheduled in and doesn't
  // start anything.
  core.epoch.bump("start")
  await vi.runAllTimersAsync()
  expect(start).not.toHaveBeenCalled()

  reconnect.schedule()
  await vi.runAllTimersAsync()
  expect(start).toHaveBeenCalledOnce()
  // Left off by the failure, which keeps further attempts from being scheduled.
  expect(core.autoRecovery).toBe(false)
})
