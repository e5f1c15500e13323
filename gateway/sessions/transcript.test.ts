import { expect, test } from "vitest"
import { queuedPromptsIn, type TranscriptRecord } from "./transcript.ts"

const record = (type: "message" | "waiting", role: "user" | "assistant", id: string, more: object = {}) =>
  ({ type, id, timestamp: "", message: { role, id, timestamp: 0, content: [], ...more } }) as TranscriptRecord
const placed = (id: string) => record("message", "user", id)
const waiting = (id: string) => record("waiting", "user", id)
const reply = (stopReason: string) => record("message", "assistant", "reply", { stopReason })

test.each([
  ["has no place yet", [placed("a"), waiting("b"), reply("stop")], ["b"]],
  ["has got its place", [placed("a"), waiting("b"), reply("stop"), placed("b")], []],
  ["comes again after its answer", [placed("a"), reply("stop"), placed("b"), waiting("a")], []],
  ["comes again in the middle of its answer", [placed("a"), reply("aborted"), waiting("a")], []],
  ["failed, and comes again behind another", [placed("a"), reply("error"), placed("b"), waiting("a")], ["a"]],
])("which prompts wait when one %s", (_, records, expected) => {
  expect(queuedPromptsIn(records).map(({ id }) => id)).toEqual(expected)
})
