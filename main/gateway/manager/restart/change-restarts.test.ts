import { afterEach, beforeEach, expect, it, vi } from "vitest"
import { logger } from "../../../core/logger.ts"
import { runningGateway } from "./testing/fake-gateway.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const second = 1000
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function workingGateway() {
  const gateway = runningGateway()
  gateway.seen.isWorking = true
  return gateway
}

it("a change restarts the gateway immediately if no agent is working", async () => {
  const { seen, changes } = runningGateway()
  changes.schedule("changed")
  await pass(0)
  expect(seen.starts).toBe(1)
})

it("changes wait for the end of a reply and two quiet seconds, and share one restart", async () => {
  const { seen, changes } = workingGateway()
  changes.debounced(100)
  await pass(second)
  changes.schedule("a second change")
  await changes.restart("agent_delete")
  await pass(60 * second)
  seen.isWorking = false
  await pass(1.5 * second)
  seen.isWorking = true
  await pass(60 * second)
  seen.isWorking = false
  await pass(1.9 * second)
  expect(seen.starts).toBe(0)
  await pass(0.5 * second)
  expect(seen.starts).toBe(1)
  await pass(60 * second)
  expect(seen.starts).toBe(1)
})

it("a change waits ten minutes at most, counted from the first one", async () => {
  const { seen, changes } = workingGateway()
  changes.schedule("changed")
  await pass(599 * second)
  changes.schedule("changed again")
  expect(seen.starts).toBe(0)
  await pass(second)
  expect(seen.starts).toBe(1)
})

it("the user's restart is immediate and includes waiting changes, and a stop cancels them", async () => {
  const restarted = workingGateway()
  restarted.changes.schedule("changed")
  restarted.restarts.restart("user")
  await pass(700 * second)
  expect(restarted.seen.starts).toBe(1)

  const stopped = workingGateway()
  stopped.changes.schedule("changed")
  stopped.changes.debounced(second)
  stopped.changes.cancel()
  await pass(700 * second)
  expect(stopped.seen.starts).toBe(0)
})

it("changes during a restart share the next one, which has the latest reason", async () => {
  const log = vi.spyOn(logger, "info")
  const { restarts, changes } = runningGateway()
  restarts.restart("user")
  for (const reason of ["first", "second", "third"]) changes.schedule(reason)
  await pass(10 * second)
  const begun = log.mock.calls.flatMap(
    ([line]) => /mode=restart requested .*reason=(.*)/.exec(line)?.[1] ?? [],
  )
  expect(begun).toEqual(["user", "third"])
})

it("a change during a restart, or right after it, gets a restart of its own", async () => {
  const { seen, changes } = runningGateway()
  changes.debounced(150)
  await pass(200)
  changes.debounced(150)
  await pass(10 * second)
  expect(seen.starts).toBe(2)
  changes.debounced(150)
  await pass(1500)
  changes.debounced(150)
  await pass(10 * second)
  expect(seen.starts).toBe(4)
})

it("a reconnecting gateway counts as working, since its runs are unknown", async () => {
  const { core, seen, changes } = runningGateway()
  core.status.set({ state: "reconnecting" })
  changes.debounced(0)
  await pass(30 * second)
  changes.debounced(0)
  await pass(30 * second)
  core.status.set({ state: "running" })
  await pass(second)
  seen.isWorking = true
  await pass(30 * second)
  expect(seen.starts).toBe(0)
  seen.isWorking = false
  await pass(5 * second)
  expect(seen.starts).toBe(1)
})

it("a change starts a stopped gateway", async () => {
  const { core, seen, changes } = runningGateway()
  core.autoRecovery = false
  core.status.set({ state: "stopped" })
  changes.debounced(0)
  await pass(second)
  expect(seen.starts).toBe(1)
})
