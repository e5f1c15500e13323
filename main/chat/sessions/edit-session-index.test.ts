import { readFileSync, writeFileSync } from "node:fs"
import { dirname } from "node:path"
import { expect, test, vi } from "vitest"
import { editSessionIndex } from "./edit-session-index.ts"
import { testSessions } from "./test-sessions.ts"

const duringTheWait = vi.hoisted(() => ({ write: () => {} }))
vi.mock("node:timers/promises", () => ({ setTimeout: async () => duringTheWait.write() }))

test("an edit outlives what the gateway writes back at the same time", async () => {
  const { at } = testSessions({ "sessions.json": { one: 1 } })
  let writes = 2
  duringTheWait.write = () => {
    if (writes-- > 0) writeFileSync(at("sessions.json"), `{"one":1,"writes":${writes}}`)
  }
  await editSessionIndex(dirname(at("sessions.json")), index => {
    index.mine = 2
  })
  expect(readFileSync(at("sessions.json"), "utf8")).toBe('{\n  "one": 1,\n  "writes": 0,\n  "mine": 2\n}')
  writes = 1000
  const undone = editSessionIndex(dirname(at("sessions.json")), index => {
    index.mine = 3
  })
  await expect(undone).rejects.toThrow("keeps undoing")
})
