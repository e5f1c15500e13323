import { expect, onTestFinished, test, vi } from "vitest"
import type { RunOrigin } from "../protocol/run-events.ts"
import { acquireSlot, hasFreeSlot, releaseSlot, releaseSlotAfterDelay } from "./run-queue.ts"

const { signal } = new AbortController()

/** Starts a run in a chat. Returns no `end` if the run has to wait. */
async function startRun(sessionKey: string, origin: RunOrigin = "task") {
  let hasToWait = false
  const turn = acquireSlot({ sessionKey, origin }, signal, () => {
    hasToWait = true
  })
  return hasToWait ? { turn } : { end: await turn, turn }
}

test("a task that only waits frees its slot, and the runs of one chat keep their order", async () => {
  const tasks = [await startRun("a"), await startRun("b"), await startRun("c")]
  const late = await startRun("d")
  expect(late.end).toBe(undefined)
  const reclaimSlot = releaseSlot("a")
  const endLate = await late.turn
  const behind = await startRun("a", "chat")
  expect(behind.end).toBe(undefined)
  reclaimSlot()
  // Chat "a" gets its slot back immediately. So the limit is reached, and no other run starts until one ends.
  const fifth = await startRun("e", "chat")
  expect(fifth.end).toBe(undefined)
  tasks[0]!.end!()
  const ends = [await behind.turn, endLate, tasks[1]!.end!, tasks[2]!.end!]
  for (const end of ends) end()
  ;(await fifth.turn)()
})

test("a long command frees its run's slot until it ends", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const runs = [
    { sessionKey: "a", origin: "task" },
    { sessionKey: "b", origin: "task" },
    { sessionKey: "c", origin: "chat" },
    { sessionKey: "d", origin: "acp" },
  ] as const
  const begun = []
  for (const { sessionKey, origin } of runs) begun.push(await startRun(sessionKey, origin))
  const commandEnds = runs.map(releaseSlotAfterDelay)
  expect(hasFreeSlot("chat")).toBe(false)
  vi.advanceTimersByTime(60_000)
  for (const sessionKey of ["e", "f"]) begun.push(await startRun(sessionKey, "chat"))
  expect(hasFreeSlot("chat")).toBe(false)
  for (const end of commandEnds) end()
  const hadFreeSlot = begun.map(({ end }) => {
    end!()
    return hasFreeSlot("chat")
  })
  // Six runs were active, and the limit is four.
  expect(hadFreeSlot).toEqual([false, false, true, true, true, true])
})
