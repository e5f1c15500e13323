import { expect, test } from "vitest"
import type { TranscriptRecord } from "../../sessions/transcript.ts"
import { imageTool, orderText, sourceOf } from "../images/transcript-texts.ts"
import { splitOldRuns } from "./prune-runs.ts"

const timestamp = ""
const message = (id: string, role: string, more = {}, text = id) =>
  ({
    type: "message",
    id,
    timestamp,
    message: { role, id, content: [{ type: "text", text }], ...more },
  }) as never
const asks = (id: string) => message(id, "user")
const says = (id: string) => message(id, "assistant")
const start: TranscriptRecord = { type: "compaction", id: "start", timestamp, summary: "" }
const run = [start, asks("task"), says("result")]
const orders = (image: string) =>
  message(`order of ${image}`, "toolResult", { toolName: imageTool }, orderText(image))
const brings = (image: string) =>
  message(image, "assistant", { provenance: { sourceSessionKey: sourceOf(image) } })
const waits = { ...(asks("late") as TranscriptRecord), type: "waiting" } as TranscriptRecord

test.each<[string, TranscriptRecord[], string[]]>([
  ["what was said before the first run", [asks("mine"), says("answer"), ...run], ["mine", "answer"]],
  [
    "all that was said between two runs",
    [...run, asks("one"), says("1"), asks("two"), ...run],
    ["one", "1", "two"],
  ],
  [
    "a question that stands in a task's place, which a full disk left empty",
    [start, { ...(asks("mine") as object), prompt: [] } as never],
    ["mine"],
  ],
  [
    "a picture that the user asked for",
    [...run, asks("draw"), orders("a"), ...run, brings("a")],
    ["draw", "order of a", "a"],
  ],
  ["no picture that the task asked for", [...run, orders("b"), asks("mine"), brings("b")], ["mine"]],
  ["a question that has no place yet", [...run, waits], ["late"]],
  ["a question once, when it has its place", [...run, waits, asks("late")], ["late"]],
])("with the old runs of a task does not go: %s", (_, records, expected) => {
  const { old, staying } = splitOldRuns([...records, ...run], 1)
  expect(staying.map(({ id }) => id)).toEqual([...expected, ...run.map(({ id }) => id)])
  expect(old.length + staying.length).toBe(records.length + run.length)
})
