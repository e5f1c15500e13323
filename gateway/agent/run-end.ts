import { randomUUID } from "node:crypto"
import { log } from "../core/log.ts"
import { ModelError } from "../models/model.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import type { RunEnd } from "../protocol/run-events.ts"
import { SessionGone } from "../sessions/transcript.ts"
import { type ActiveRun, removeRun } from "./active-run.ts"
import { setAdmissionState } from "./admissions.ts"
import { emit } from "./emit.ts"
import { errorTextForApplication } from "./error-text-for-application.ts"
import { closeDraft, deleteDraft } from "./reply-drafts.ts"

/** Returns how a stopped or failed run ended, and saves what it had written so far. */
export function endAfterError(run: ActiveRun, error: unknown): RunEnd {
  const { reason } = run.abortController.signal
  if (error instanceof SessionGone || reason === "chat deleted") {
    if (run.draft) deleteDraft(run.draft.id)
    return { outcome: "aborted" }
  }
  if (reason === "user" || reason === "gateway stops") {
    trySaveInterruptedReply(run, { stopReason: "aborted", ...(reason === "user" && { stoppedBy: reason }) })
    return { outcome: "aborted" }
  }
  const message = errorTextForApplication(reason ?? error)
  log.info(`Run ${run.runId} failed: ${(error as Error).name}`)
  trySaveInterruptedReply(run, { stopReason: "error", errorMessage: message })
  const code = error instanceof ModelError ? error.code : undefined
  return { outcome: "failed", message, ...(code && { code }) }
}

type ReplyEnd = Pick<AssistantMessage, "stopReason" | "stoppedBy" | "errorMessage">

function trySaveInterruptedReply(run: ActiveRun, end: ReplyEnd) {
  try {
    saveInterruptedReply(run, end)
  } catch (error) {
    if (run.draft) closeDraft(run.draft.id)
    log.error(`The end of run ${run.runId} could not be written: ${errorTextForApplication(error)}`)
  }
}

/** Writes an unfinished reply to the transcript, with the reason why it ended. */
export function saveInterruptedReply(run: ActiveRun, end: ReplyEnd) {
  const content = (run.draft?.content ?? []).filter(block => block.type !== "toolCall")
  if (!content.length && !end.errorMessage) return
  const message: AssistantMessage = {
    role: "assistant",
    id: randomUUID(),
    ...run.draft,
    timestamp: Date.now(),
    content,
    ...end,
  }
  emit(run, { type: "message", message })
  run.draft = undefined
}

export function finish(run: ActiveRun, end: RunEnd) {
  removeRun(run)
  // When the gateway stops, the application itself records how its runs ended.
  if (run.abortController.signal.reason === "gateway stops")
    return setAdmissionState(run, "failed", "gateway_interrupted")
  emit(run, { type: "ended", endedAt: Date.now(), ...end })
  if (end.outcome === "failed") {
    setAdmissionState(
      run,
      "failed",
      end.code === "upstream_timeout" ? "time_budget_exceeded" : undefined,
      end.outcome,
    )
  } else if (end.outcome === "aborted") setAdmissionState(run, "cancelled", "user_cancelled", end.outcome)
  else setAdmissionState(run, "completed", undefined, end.outcome)
}
