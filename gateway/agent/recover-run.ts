import { randomUUID } from "node:crypto"
import { broadcastAgentEvents } from "../server/agent-events.ts"
import { readEntry } from "../sessions/index-file.ts"
import { findTool } from "../tools/index.ts"
import { type ActiveRun, isWaiting, runOfPrompt, runsOf } from "./active-run.ts"
import { type InterruptedCall, interruptedCalls } from "./interrupted-tool-calls.ts"
import { repeatQuestion } from "./permissions.ts"
import { acceptRun, emitStarted } from "./run.ts"
import { type RunRecord, runById, runThatResumed } from "./runs-table.ts"
import { findPromptPosition } from "./write-prompt.ts"

type RecoverResponse = {
  accepted: boolean
  state: "recovering" | "unsafe" | "already_terminal" | "not_found"
}

const recovering: RecoverResponse = { accepted: true, state: "recovering" }
const notFound: RecoverResponse = { accepted: false, state: "not_found" }
const alreadyTerminal: RecoverResponse = { accepted: false, state: "already_terminal" }

const repeatIntervalMs = 60_000

/** Resumes a run that the application has lost track of, or that seems stalled. */
export function recoverRun(sessionKey: string, runId: string): RecoverResponse {
  // A repeated request finds the run that already resumes this one.
  const active = runOfPrompt(sessionKey, runId)
  if (active) {
    afterResponse(() => repeatStartedEvent(active))
    return recovering
  }
  const requested = runById(sessionKey, runId)
  if (!requested || !readEntry(sessionKey)) return notFound
  const record = lastAttempt(requested)
  if (record.outcome === "completed") {
    afterResponse(() => repeatCompletion({ ...record, runId }))
    return recovering
  }
  // The sender in the messenger was asked to send the message again, and a task runs again when it is next due.
  if (record.origin === "channel" || record.origin === "task") return alreadyTerminal
  const wasInterrupted = record.outcome === "length" || record.reason === "gateway_interrupted"
  if (!wasInterrupted) return alreadyTerminal
  const promptId = originalPromptId(requested)
  const position = findPromptPosition(sessionKey, promptId)
  // The prompt was accepted but never written. The application has the only copy, and sends it again.
  if (!position) return notFound
  if (position === "earlier") return alreadyTerminal
  if (interruptedCalls(sessionKey).some(hasUnknownEffect)) return { accepted: false, state: "unsafe" }
  afterResponse(() => {
    const run = acceptRun({
      sessionKey,
      runId: randomUUID(),
      origin: record.origin,
      resumedFromRunId: runId,
      resumedPromptId: promptId,
    })
    // The application waits only 90 seconds for the event, and other chats can occupy all slots for longer.
    if (run.admission.state === "queued") repeatStartedEvent(run)
  })
  return recovering
}

/**
 * Whether nobody knows what an interrupted call has done, as with a command. After an interrupted write, the model can
 * check the file.
 */
const hasUnknownEffect = ({ call, hasStarted }: InterruptedCall) =>
  hasStarted && findTool(call.name)?.dangerous

/** Returns the last run that resumed this one, or this one. Each can have been interrupted and resumed in turn. */
function lastAttempt(run: RunRecord): RunRecord {
  const next = runThatResumed(run)
  return next ? lastAttempt(next) : run
}

/** Returns the id of the prompt that a chain of resumed runs answers. */
function originalPromptId({ sessionKey, runId, resumedFromRunId }: RunRecord): string {
  const before = resumedFromRunId && runById(sessionKey, resumedFromRunId)
  return before ? originalPromptId(before) : runId
}

/** Runs `work` after the response was sent: only then does the application listen for events of the run. */
const afterResponse = (work: () => void) => void setTimeout(work, 20)

/**
 * Repeats the `started` event while the run waits. A slow local model may need minutes for its first word, and after a
 * recovery the application gives a silent run only 90 seconds.
 */
function repeatStartedEvent(run: ActiveRun) {
  if (!runsOf(run.sessionKey).includes(run)) return
  emitStarted(run)
  repeatQuestion(run)
  clearInterval(run.startedEventTimer)
  run.startedEventTimer = setInterval(() => isWaiting(run) && emitStarted(run), repeatIntervalMs)
  run.done.finally(() => clearInterval(run.startedEventTimer))
}

function repeatCompletion({ runId, sessionKey, origin, acceptedAt, updatedAt }: RunRecord) {
  const run = { runId, sessionKey, origin, promptIsOpen: () => false }
  broadcastAgentEvents({ type: "started", startedAt: acceptedAt }, run)
  broadcastAgentEvents({ type: "ended", outcome: "completed", endedAt: updatedAt }, run)
}
