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
const prompt = (id: string) => message(id, "user")
const reply = (id: string) => message(id, "assistant")
const start: TranscriptRecord = { type: "compaction", id: "start", timestamp, summary: "" }
const run = [start, prompt("task"), reply("result")]
const imageOrder = (image: string) =>
  message(`order of ${image}`, "toolResult", { toolName: imageTool }, orderText(image))
const imageNotice = (image: string) =>
  message(image, "assistant", { provenance: { sourceSessionKey: sourceOf(image) } })
const queuedPrompt = { ...(prompt("late") as TranscriptRecord), type: "waiting" } as TranscriptRecord

test.each<[string, TranscriptRecord[], string[]]>([
  ["messages before the first run", [prompt("mine"), reply("answer"), ...run], ["mine", "answer"]],
  [
    "all messages between two runs",
    [...run, prompt("one"), reply("1"), prompt("two"), ...run],
    ["one", "1", "two"],
  ],
  [
    "a user's prompt in a run that a full disk has left empty",
    [start, { ...(prompt("mine") as object), prompt: [] } as never],
    ["mine"],
  ],
  [
    "an image that the user asked for",
    [...run, prompt("draw"), imageOrder("a"), ...run, imageNotice("a")],
    ["draw", "order of a", "a"],
  ],
  ["no image that the task asked for", [...run, imageOrder("b"), prompt("mine"), imageNotice("b")], ["mine"]],
  ["a queued prompt", [...run, queuedPrompt], ["late"]],
  ["a prompt only once after it was queued", [...run, queuedPrompt, prompt("late")], ["late"]],
])("removing the old runs of a task keeps %s", (_, records, expected) => {
  const { old, staying } = splitOldRuns([...records, ...run], 1)
  expect(staying.map(({ id }) => id)).toEqual([...expected, ...run.map(({ id }) => id)])
  expect(old.length + staying.length).toBe(records.length + run.length)
})
