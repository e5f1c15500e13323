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

it("nothing waits when no agent works", async () => {
  const { seen, changes } = runningGateway()
  changes.schedule("changed")
  await pass(0)
  expect(seen.starts).toBe(1)
})

it("waits for the end of a reply and for two quiet seconds, and then all that asked get one restart", async () => {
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

it("waits ten minutes at most, counted from the first request", async () => {
  const { seen, changes } = workingGateway()
  changes.schedule("changed")
  await pass(599 * second)
  changes.schedule("changed again")
  expect(seen.starts).toBe(0)
  await pass(second)
  expect(seen.starts).toBe(1)
})

it("the user's restart doesn't wait and does what was waiting, and a stop forgets it", async () => {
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

it("of several during a restart the newest names the next one", async () => {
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

it("a change right after a restart, or during one, gets its own", async () => {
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

it("nobody knows who works while the gateway reconnects, so that counts as work", async () => {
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

it("a gateway that was stopped is started by a change, as long as nobody stops it after that", async () => {
  const { core, seen, changes } = runningGateway()
  core.autoRecovery = false
  core.status.set({ state: "stopped" })
  changes.debounced(0)
  await pass(second)
  expect(seen.starts).toBe(1)
})
