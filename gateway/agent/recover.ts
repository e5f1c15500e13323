import { randomUUID } from "node:crypto"
import { broadcastAgentEvents } from "../server/agent-events.ts"
import { readEntry } from "../sessions/index-file.ts"
import { findTool } from "../tools/index.ts"
import { type ActiveRun, runOfPrompt, runsOf } from "./active-run.ts"
import { type OpenCall, openCalls } from "./interrupted-tool-calls.ts"
import { askAgain } from "./permissions.ts"
import { placeOf } from "./prompt.ts"
import { acceptRun, tellStart } from "./run.ts"
import { type RunRecord, runAfter, runById } from "./runs-table.ts"

type Answer = { accepted: boolean; state: "recovering" | "unsafe" | "already_terminal" | "not_found" }

const recovering: Answer = { accepted: true, state: "recovering" }
const notFound: Answer = { accepted: false, state: "not_found" }
const alreadyTerminal: Answer = { accepted: false, state: "already_terminal" }

const remindEvery = 60_000

/** Resumes a run that the application has lost track of, or that seems stalled. */
export function recoverRun(sessionKey: string, runId: string): Answer {
  // A repeated request finds the run that already resumes this one.
  const active = runOfPrompt(sessionKey, runId)
  if (active) {
    afterAnswer(() => remind(active))
    return recovering
  }
  const asked = runById(sessionKey, runId)
  if (!asked || !readEntry(sessionKey)) return notFound
  const record = lastAttempt(asked)
  if (record.outcome === "completed") {
    afterAnswer(() => tellAgain({ ...record, runId }))
    return recovering
  }
  // The sender in the messenger was asked to send the message again, and a task runs again when it is next due.
  if (record.origin === "channel" || record.origin === "task") return alreadyTerminal
  const wasCut = record.outcome === "length" || record.reason === "gateway_interrupted"
  if (!wasCut) return alreadyTerminal
  const earlierPrompt = promptOf(asked)
  const place = placeOf(sessionKey, earlierPrompt)
  // The prompt was accepted but never written. The application has the only copy, and sends it again.
  if (!place) return notFound
  if (place === "earlier") return alreadyTerminal
  if (openCalls(sessionKey).some(mayHaveDoneAnything)) return { accepted: false, state: "unsafe" }
  afterAnswer(() =>
    acceptRun({
      sessionKey,
      runId: randomUUID(),
      origin: record.origin,
      resumedFromRunId: runId,
      earlierPrompt,
    }),
  )
  return recovering
}

/** The model can check a file whose write was interrupted. What an interrupted command has done, nobody knows. */
const mayHaveDoneAnything = ({ call, hasStarted }: OpenCall) => hasStarted && findTool(call.name)?.dangerous

/** Follows the chain of resumed runs, since each can have been interrupted in turn. */
function lastAttempt(run: RunRecord): RunRecord {
  const next = runAfter(run)
  return next ? lastAttempt(next) : run
}

function promptOf({ sessionKey, runId, resumedFromRunId }: RunRecord): string {
  const before = resumedFromRunId && runById(sessionKey, resumedFromRunId)
  return before ? promptOf(before) : runId
}

/** The application listens for events of the run only once it has this response. */
const afterAnswer = (work: () => void) => void setTimeout(work, 20)

/**
 * Repeats the `started` event while the run waits. A slow local model may need minutes for its first word, and after a
 * recovery the application gives a silent run only 90 seconds.
 */
function remind(run: ActiveRun) {
  if (!runsOf(run.sessionKey).includes(run)) return
  tellStart(run)
  askAgain(run)
  clearInterval(run.reminder)
  run.reminder = setInterval(() => (run.waitsFor ? tellStart(run) : undefined), remindEvery)
  run.done.finally(() => clearInterval(run.reminder))
}

function tellAgain({ runId, sessionKey, origin, acceptedAt, updatedAt }: RunRecord) {
  const run = { runId, sessionKey, origin, promptIsOpen: () => false }
  broadcastAgentEvents({ type: "started", startedAt: acceptedAt }, run)
  broadcastAgentEvents({ type: "ended", outcome: "completed", endedAt: updatedAt }, run)
}
