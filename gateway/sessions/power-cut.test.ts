import * as fs from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { AssistantMessage, Message } from "../protocol/messages.ts"
import { ensureEntry } from "./index-file.ts"
import { appendMessage, appendRecord, readMessages, transcriptPath } from "./transcript.ts"

/** Bytes of each file that are on disk, by inode. */
const flushed = new Map<number, number>()

vi.mock("node:fs", async importOriginal => {
  const real = await importOriginal<typeof fs>()
  return {
    ...real,
    fdatasyncSync(file: number) {
      const { ino, size } = real.fstatSync(file)
      flushed.set(ino, size)
    },
  }
})

const key = "agent:main:a"
const loseUnflushed = (path: string) => fs.truncateSync(path, flushed.get(fs.statSync(path).ino) ?? 0)

let state: string
beforeEach(() => {
  state = fs.mkdtempSync(join(tmpdir(), "power-cut-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
})
afterEach(() => {
  vi.unstubAllEnvs()
  fs.rmSync(state, { recursive: true })
})

const text = (text: string) => ({ type: "text" as const, text })
const call = (id: string) => ({ type: "toolCall" as const, id, name: "run", arguments: {} })
const question = (id: string): Message => ({ role: "user", id, timestamp: 0, content: [text(id)] })
const reply = (id: string, ...content: AssistantMessage["content"]): Message => ({
  role: "assistant",
  id,
  timestamp: 0,
  content,
})
const result = (id: string): Message => ({
  role: "toolResult",
  id,
  timestamp: 0,
  content: [text("done")],
  toolCallId: id,
  toolName: "run",
  isError: false,
})
const begun = { type: "begun" as const, id: "1", timestamp: "" }

test.each([
  ["a prompt", [question("Go")], 1],
  ["the record of a tool call that has begun", [question("Go"), reply("step", call("1")), begun], 2],
  [
    "a finished reply with all its steps",
    [question("Go"), reply("step", call("1")), result("1"), reply("end", text("Done"))],
    4,
  ],
])("a power failure doesn't lose %s", (_name, records, left) => {
  ensureEntry(key)
  for (const record of records) "role" in record ? appendMessage(key, record) : appendRecord(key, record)
  loseUnflushed(transcriptPath(key)!)
  expect(readMessages(key)).toHaveLength(left)
})
