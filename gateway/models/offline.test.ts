import { readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { lastText, messages, send, start } from "../testing/chat.ts"

test("the offline agent says what it is, and reads and writes files", async () => {
  const gateway = await start()
  await send(gateway, "Hello")
  expect(lastText(gateway)).toContain("built-in offline agent")
  expect(lastText(gateway)).toContain(gateway.path("brantlix.json"))

  await send(gateway, "write notes/a.txt\none\ntwo")
  expect(readFileSync(gateway.path("workspace", "notes", "a.txt"), "utf8")).toBe("one\ntwo")
  await send(gateway, "Write a poem about cats")
  expect(lastText(gateway)).toContain("no language model")
  await send(gateway, "list notes")
  expect(lastText(gateway)).toContain("a.txt")
  const written = messages(gateway)
    .flatMap(one => one.content)
    .find(block => block.name === "write")
  expect(written.arguments).toEqual({ path: "notes/a.txt", content: "one\ntwo" })
})
