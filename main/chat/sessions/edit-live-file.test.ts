import { appendFileSync, chmodSync, readdirSync, readFileSync, statSync } from "node:fs"
import { dirname } from "node:path"
import { expect, test } from "vitest"
import { editLiveFile } from "./edit-live-file.ts"
import { testSessions } from "./test-sessions.ts"

test("keeps what the gateway writes during the edit", async () => {
  const { at } = testSessions({ "a.jsonl": "1\n" })
  let writes = 0
  await editLiveFile(at("a.jsonl"), text => {
    if (writes++ < 3) appendFileSync(at("a.jsonl"), "more\n")
    return text.replace("1", "2")
  })
  expect(readFileSync(at("a.jsonl"), "utf8")).toBe("2\nmore\nmore\nmore\n")
})

test("gives up on a file that never rests, and leaves nothing behind", async () => {
  const { at } = testSessions({ "a.jsonl": "1\n" })
  const edit = editLiveFile(at("a.jsonl"), text => {
    appendFileSync(at("a.jsonl"), "more\n")
    return text.replace("1", "2")
  })
  await expect(edit).rejects.toThrow("keeps writing")
  expect(readFileSync(at("a.jsonl"), "utf8")).toBe(`1\n${"more\n".repeat(5)}`)
  expect(readdirSync(dirname(at("a")))).toEqual(["a.jsonl"])
})

test("many edits at once all count, and the file keeps its mode", async () => {
  const { at } = testSessions({ count: "0" })
  chmodSync(at("count"), 0o640)
  const mode = statSync(at("count")).mode
  await Promise.all(
    Array.from({ length: 30 }, () => editLiveFile(at("count"), text => `${Number(text) + 1}`)),
  )
  expect(readFileSync(at("count"), "utf8")).toBe("30")
  expect(statSync(at("count")).mode).toBe(mode)
  await expect(editLiveFile(at("missing"), text => text)).rejects.toThrow("ENOENT")
})
