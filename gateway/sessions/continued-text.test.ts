import { expect, test } from "vitest"
import { continuesTruncatedText } from "./continued-text.ts"
import type { TranscriptRecord } from "./transcript.ts"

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
  expect(continuesTruncatedText(records)).toBe(expected)
  expect(continuesTruncatedText([...records, cut], records.length)).toBe(expected)
})
