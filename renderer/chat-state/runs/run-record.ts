/*
 * Folds the events of runs into one record per run, and returns new objects instead of changing
 * those passed in. `withRunEvent` is the outer step: it drops text deltas, and on run events also
 * trims a chat's old runs and empties the event lists of its earlier ended ones. `reduceRunRecord`
 * stores the event and applies the fields that `changeBy` derives from it. Once a run's status is
 * final, only further end events can change those fields.
 */
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { deepEqual } from "../../core/deep-equal.ts"
import type { RunRecord } from "../types.ts"
import { withoutOldRuns } from "./run-fields.ts"

type Runs = Record<string, RunRecord>

const endStatuses = ["completed", "blocked", "error", "aborted"]
export const isRecordOver = (run: RunRecord | undefined): boolean =>
  run !== undefined && endStatuses.includes(run.status)

const taskEnds = ["run.completed", "run.blocked", "run.cancelled"]
export const isRunEnd = ({ type }: RuntimeEvent): boolean => type === "run.ended" || taskEnds.includes(type)

const createRunRecord = (runId: string, event: RuntimeEvent): RunRecord => ({
  runId,
  status: event.type === "run.ended" ? event.status : "running",
  ...(event.type === "run.started" && { startedAt: event.startedAt }),
  ...(event.type === "run.ended" && { ...endFields(event), endedAt: event.endedAt }),
  assistantText: "",
  thinkingText: "",
  verificationFailures: [],
  completionEvidence: [],
  events: [],
})

const endFields = ({
  recoveryReason,
  canContinue,
  partialOutput,
  origin,
}: Extract<RuntimeEvent, { type: "run.ended" }>) => ({ recoveryReason, canContinue, partialOutput, origin })

/**
 * The fields by which two events of a type are compared if they have no sequence numbers. Events of a type that isn't
 * listed always differ.
 */
const comparedFields: Partial<Record<RuntimeEvent["type"], string[]>> = {
  "run.started": [],
  "run.ended": ["status", "endedAt"],
  "run.completed": ["eventId"],
  "run.blocked": ["eventId"],
  "run.cancelled": ["eventId"],
  "tool.started": ["toolCallId"],
  "tool.updated": ["toolCallId", "partialResult"],
  "tool.completed": ["toolCallId", "isError", "result", "meta"],
  "command.output": ["toolCallId", "itemId", "phase", "output"],
  "patch.completed": ["toolCallId", "summary"],
  "approval.updated": ["toolCallId", "status", "phase", "message"],
  "assistant.delta": ["text", "delta"],
  "thinking.delta": ["text", "delta"],
}

/**
 * Compares with the run's last stored event only, so a repeat that arrives after some other event
 * is stored again. Sequence numbers decide if both events have one. An empty field list, as for
 * `run.started`, makes two in a row equal.
 */
function isDuplicateRunEvent(last: RuntimeEvent | undefined, event: RuntimeEvent): boolean {
  if (!last || last.runId !== event.runId || last.type !== event.type) return false
  if (typeof last.seq === "number" && typeof event.seq === "number") return last.seq === event.seq
  const [before, now] = [last, event] as unknown as Record<string, unknown>[]
  return comparedFields[event.type]?.every(name => deepEqual(before![name], now![name])) ?? false
}

/** Adds an event to its run's record (a reducer). */
export function reduceRunRecord(runs: Runs, event: RuntimeEvent): Runs {
  const before = runs[event.runId] ?? createRunRecord(event.runId, event)
  const record: RunRecord = {
    ...before,
    ...(event.sessionKey && { sessionKey: event.sessionKey }),
    events: isDuplicateRunEvent(before.events.at(-1), event) ? before.events : [...before.events, event],
  }
  // Looks at the stored record, not at `before`: a record just created from `run.ended` already
  // has a final status, and its first end would be taken for a second one, without the fallback
  // for a missing end time.
  const isOver = isRecordOver(runs[event.runId])
  const change = isOver && !isRunEnd(event) ? {} : changeBy(event, record, isOver)
  return { ...runs, [event.runId]: { ...record, ...change } }
}

function changeBy(event: RuntimeEvent, record: RunRecord, isOver: boolean): Partial<RunRecord> {
  const endedAt = event.ts ?? Date.now()
  switch (event.type) {
    case "run.started":
      return { status: "running", startedAt: event.startedAt ?? record.startedAt, endedAt: undefined }
    case "run.ended":
      // If the run is already over, its status and end time stay. The event then only supplies the
      // fields that the task ends, such as `run.completed`, don't set.
      return {
        ...endFields(event),
        ...(!isOver && { status: event.status, endedAt: event.endedAt ?? endedAt }),
      }
    case "run.continuation_requested":
      return { status: "running", taskPhase: "continuing", continuationRound: event.round }
    case "run.verification_started":
      return { status: "verifying", taskPhase: "verifying" }
    case "run.verification_completed":
      return { status: "verifying", taskPhase: "verifying", verificationFailures: event.failures }
    // Unlike `run.ended`, the task ends ignore `isOver`, so the latest of them decides. A blocked
    // run that is then completed ends as completed, and keeps its `blockedReason`.
    case "run.completed": {
      const completionEvidence = event.evidence
      return {
        status: "completed",
        taskPhase: undefined,
        verificationFailures: [],
        completionEvidence,
        endedAt,
      }
    }
    case "run.blocked":
      return { status: "blocked", taskPhase: undefined, blockedReason: event.reason, endedAt }
    case "run.cancelled":
      return { status: "aborted", taskPhase: undefined, endedAt }
    case "assistant.delta": {
      const { text, delta = "", replace } = event
      // A `text` replaces what is there, while a `delta` is appended unless `replace` is set:
      // after "a", the delta "b" gives "ab", or "b" with `replace`.
      const added = replace ? text || delta : text || `${record.assistantText ?? ""}${delta}`
      return text || delta ? { assistantText: added } : {}
    }
    case "thinking.delta":
      return { thinkingText: event.text || `${record.thinkingText ?? ""}${event.delta ?? ""}` }
    default:
      return {}
  }
}

/**
 * Adds an event to its run's record, except for texts, which the messages contain. Each record holds all its events, so
 * a chat's earlier runs lose theirs once they have ended.
 */
export function withRunEvent(runs: Runs, event: RuntimeEvent): Runs {
  if (event.type === "assistant.delta" || event.type === "thinking.delta") return runs
  // A status becomes final only through run events, so others can skip the clean-up.
  if (!event.type.startsWith("run.")) return reduceRunRecord(runs, event)
  // Trims before the event is applied, so a run that this event ends isn't counted yet, and can
  // stay as an eleventh until the chat's next run event.
  const latest = withoutOldRuns(runs, event.sessionKey, run => isRecordOver(run))
  const changed = reduceRunRecord(latest, event)
  const { sessionKey } = changed[event.runId]!
  if (!sessionKey) return changed
  // Updating a record keeps its place among the keys, so the last one is the run that was added
  // last. It keeps its events even after its end, as do earlier runs that are still going.
  const earlier = Object.values(changed)
    .filter(run => run.sessionKey === sessionKey)
    .slice(0, -1)
    .filter(run => isRecordOver(run) && run.events.length > 0)
  const emptied = earlier.map(run => [run.runId, { ...run, events: [] }])
  return emptied.length ? { ...changed, ...Object.fromEntries(emptied) } : changed
}
