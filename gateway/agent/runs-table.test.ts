import { readFileSync, writeFileSync } from "node:fs"
import { expect, test } from "vitest"
import { send, start } from "../testing/chat.ts"

test("a corrupt runs table is recreated", async () => {
  const before = await start({ turns: [[{ text: "Here I am" }]] })
  await send(before, "Hello")
  await before.end()
  const path = before.path("state", "gateway.sqlite")
  writeFileSync(path, readFileSync(path).fill(0, 4096))

  const after = await start({ home: before.home, turns: [[{ text: "Here again" }]] })
  await send(after, "Hello again")
  const { messages } = await after.call("chat.history", { sessionKey: "agent:main:session-1" })
  expect(JSON.stringify(messages.at(-1))).toContain("Here again")
})
