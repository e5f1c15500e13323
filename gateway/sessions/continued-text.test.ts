import { expect, test } from "vitest"
import { continuesTruncatedText } from "./continued-text.ts"
import type { TranscriptRecord } from "./transcript.ts"

const record = (role: string, fields = {}, text = "Text") =>
  ({ type: "message", message: { role, content: [{ type: "text", text }], ...fields } }) as TranscriptRecord
const cut = record("assistant", { stopReason: "aborted" })

test.each<[string, TranscriptRecord[], boolean]>([
  ["truncated text", [record("user"), cut], true],
  ["a complete reply", [cut, record("assistant", { stopReason: "stop" })], false],
  ["a tool result", [cut, record("toolResult")], false],
  ["the next prompt", [cut, record("user")], false],
  ["a notice", [cut, record("user", { provenance: {} }), record("assistant", { provenance: {} })], true],
  ["a failure without text", [cut, record("assistant", { stopReason: "error" }, "")], true],
])("whether new text counts as the rest of a truncated reply after %s", (_, records, expected) => {
  expect(continuesTruncatedText(records)).toBe(expected)
  expect(continuesTruncatedText([...records, cut], records.length)).toBe(expected)
})
