/*
 * Checks how events fold into run records, and how admissions are merged and the active one is
 * chosen. Two builders fill in defaults, so a case names only the fields that matter to it. Events
 * belong to one run of one chat unless a case says otherwise, and `fold` applies them in order,
 * starting without records.
 */
import { expect, test } from "vitest"
import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import type { RunRecord } from "../types.ts"
import { activeAdmission, mergeAdmission } from "./admissions.ts"
import { reduceRunRecord, withRunEvent } from "./run-record.ts"

/**
 * The fixed `ts` is the end time of a run whose end event gives none, so a case can expect
 * `endedAt: 5` whatever the clock says.
 */
const event = (type: string, fields = {}) =>
  ({ type, runId: "r", sessionKey: "s", ts: 5, ...fields }) as unknown as RuntimeEvent
const fold = (events: RuntimeEvent[], reduce = reduceRunRecord) =>
  events.reduce<Record<string, RunRecord>>(reduce, {})

test.each<[what: string, events: RuntimeEvent[], record: Partial<RunRecord>]>([
  [
    "a second end only adds missing fields",
    [event("run.completed", { eventId: "e" }), event("run.ended", { status: "error", canContinue: true })],
    { status: "completed", canContinue: true, endedAt: 5 },
  ],
  [
    "a late start doesn't restart an ended run",
    [event("run.ended", { status: "aborted", endedAt: 3 }), event("run.started")],
    { status: "aborted", endedAt: 3 },
  ],
  [
    "a blocked run can still be completed",
    [event("run.blocked", { eventId: "a", reason: "why" }), event("run.completed", { eventId: "b" })],
    { status: "completed", blockedReason: "why" },
  ],
  [
    "text deltas are joined",
    [event("assistant.delta", { delta: "a" }), event("assistant.delta", { delta: "b" })],
    { assistantText: "ab" },
  ],
])("a run's record: %s", (_what, events, record) => {
  expect(fold(events).r).toMatchObject(record)
})

test("a repeated event is stored once, unless its sequence number differs", () => {
  const piece = (seq?: number) => event("tool.started", { toolCallId: "t", seq })
  // Without sequence numbers, the equal `toolCallId` makes the second event a repeat. With 1 and
  // 2, the numbers decide and the id isn't compared.
  expect(fold([piece(), piece()]).r?.events).toHaveLength(1)
  expect(fold([piece(1), piece(2)]).r?.events).toHaveLength(2)
})

test("only a chat's newest run keeps its events", () => {
  const runs = fold(
    [
      event("run.started"),
      event("assistant.delta", { delta: "long" }),
      event("run.ended", { status: "completed", origin: "task" }),
      event("run.started", { runId: "next" }),
    ],
    withRunEvent,
  )
  // `r` held its start and end events until `next` began. Its other fields must outlive them.
  expect(runs.r).toMatchObject({ status: "completed", origin: "task", events: [] })
  expect(runs.next?.events).toHaveLength(1)
})

const admission = (fields: Partial<ChatAdmission>): ChatAdmission => ({
  idempotencyKey: "k",
  runId: "k",
  sessionKey: "s",
  state: "running",
  sequence: 1,
  acceptedAt: 1,
  updatedAt: 1,
  ...fields,
})

// The known admission has `updatedAt` 1, so an update in the same state needs at least 2.
// Completed and failed rank equally, so even a time of 9 doesn't replace the first final state.
test.each<
  [known: ChatAdmission["state"], incoming: ChatAdmission["state"], updatedAt: number, taken: boolean]
>([
  ["queued", "running", 1, true],
  ["completed", "running", 9, false],
  ["completed", "failed", 9, false],
  ["running", "running", 1, false],
  ["running", "running", 2, true],
])(
  "the state %s is replaced by %s, unless the run has ended or the update is stale",
  (known, incoming, updatedAt, taken) => {
    const [before, next] = [admission({ state: known }), admission({ state: incoming, updatedAt })]
    // Checks identity, not equality, because `withAdmissions` detects a change by comparing
    // references.
    expect(mergeAdmission(before, next)).toBe(taken ? next : before)
  },
)

test("a chat's active prompt is the running one, or else the first queued one", () => {
  const all = {
    a: admission({ runId: "a", sequence: 1 }),
    b: admission({ runId: "b", sequence: 2, state: "queued" }),
    c: admission({ runId: "c", sequence: 3, state: "completed" }),
    d: admission({ runId: "d", sequence: 4, state: "accepted" }),
  }
  expect(activeAdmission(all, "s")?.runId).toBe("a")
  // Without `a` no prompt is running, so the lowest sequence among the unfinished ones wins: `b`
  // with 2, ahead of `d` with 4. `c` is over and doesn't count.
  expect(activeAdmission(all, "s", "a")?.runId).toBe("b")
  expect(activeAdmission(all, "elsewhere")).toBeUndefined()
})
