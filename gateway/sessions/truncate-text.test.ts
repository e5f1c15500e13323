import { expect, test } from "vitest"
import type { TranscriptRecord } from "./transcript.ts"
import { followsCutText } from "./truncate-text.ts"

const record = (role: string, fields = {}, text = "Text") =>
  ({ type: "message", message: { role, content: [{ type: "text", text }], ...fields } }) as TranscriptRecord
const cut = record("assistant", { stopReason: "aborted" })

test.each<[string, TranscriptRecord[], boolean]>([
  ["a cut text", [record("user"), cut], true],
  ["a whole one", [cut, record("assistant", { stopReason: "stop" })], false],
  ["a tool's answer", [cut, record("toolResult")], false],
  ["the next question", [cut, record("user")], false],
  [
    "what a finished task told",
    [cut, record("user", { provenance: {} }), record("assistant", { provenance: {} })],
    true,
  ],
  ["a failure without a word", [cut, record("assistant", { stopReason: "error" }, "")], true],
])("behind %s", (_, records, expected) => {
  expect(followsCutText(records)).toBe(expected)
  expect(followsCutText([...records, cut], records.length)).toBe(expected)
})
