import { expect, it } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { questionsAfter } from "./open-questions.ts"

const run = { runId: "r1", sessionKey: "s1" }
const question = { id: "q1", ...run }
const ended = { type: "run.ended", status: "aborted", ...run } as const

it.each<[event: RuntimeEvent, left: number]>([
  [{ type: "approval.updated", itemId: "q1", status: "approved", ...run }, 0],
  [{ ...ended, runId: "r2" }, 1],
  [ended, 0],
  [{ ...ended, recoveryReason: "gateway_interrupted" }, 1],
])("after the event %j, the number of open questions is %i", (event, left) => {
  expect(questionsAfter([question], event)).toHaveLength(left)
})
