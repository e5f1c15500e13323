import { expect, test } from "vitest"
import { queuedPromptsIn, type TranscriptRecord } from "./transcript.ts"

const record = (type: "message" | "waiting", role: "user" | "assistant", id: string, more: object = {}) =>
  ({ type, id, timestamp: "", message: { role, id, timestamp: 0, content: [], ...more } }) as TranscriptRecord
const placed = (id: string) => record("message", "user", id)
const waiting = (id: string) => record("waiting", "user", id)
const reply = (stopReason: string) => record("message", "assistant", "reply", { stopReason })

test.each([
  ["a prompt that is still queued", [placed("a"), waiting("b"), reply("stop")], ["b"]],
  ["no prompt that has left the queue", [placed("a"), waiting("b"), reply("stop"), placed("b")], []],
  ["no prompt that is repeated after its reply", [placed("a"), reply("stop"), placed("b"), waiting("a")], []],
  ["no prompt that is repeated during its reply", [placed("a"), reply("aborted"), waiting("a")], []],
  [
    "a failed prompt that is repeated after another one",
    [placed("a"), reply("error"), placed("b"), waiting("a")],
    ["a"],
  ],
])("queuedPromptsIn returns %s", (_, records, expected) => {
  expect(queuedPromptsIn(records).map(({ id }) => id)).toEqual(expected)
})
