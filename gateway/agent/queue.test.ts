import { expect, test } from "vitest"
import type { RunOrigin } from "../protocol/run-events.ts"
import { leavePlace, takeTurn } from "./queue.ts"

const { signal } = new AbortController()

/** Begins a run in a chat, or tells that it waits. */
async function begin(sessionKey: string, origin: RunOrigin = "task") {
  let hasToWait = false
  const turn = takeTurn({ sessionKey, origin }, signal, () => {
    hasToWait = true
  })
  return hasToWait ? { turn } : { end: await turn, turn }
}

test("tasks that only wait hold up neither other tasks nor chats, and a chat's own order stays", async () => {
  const tasks = [await begin("a"), await begin("b"), await begin("c")]
  const late = await begin("d")
  expect(late.end).toBe(undefined)
  const takePlace = leavePlace("a")
  const endLate = await late.turn
  const behind = await begin("a", "chat")
  expect(behind.end).toBe(undefined)
  takePlace()
  // It goes on at once, and until it ends nobody else begins.
  const fifth = await begin("e", "chat")
  expect(fifth.end).toBe(undefined)
  tasks[0]!.end!()
  const ends = [await behind.turn, endLate, tasks[1]!.end!, tasks[2]!.end!]
  for (const end of ends) end()
  ;(await fifth.turn)()
})
