/*
 * Records runtime events by run and lets them start, continue or end the turn of the session they
 * belong to. `handleRuntimeEvent` finds the session, and `changeTurn` applies `turnChange` to the
 * open chat or to a turn kept in the background. Only for the open session does it also note
 * progress and reload the history. All run ends share one reload timer.
 */
import type { RuntimeEvent } from "../../../../common/runtime-event.ts"
import { getChat, setChat } from "../../chat-store.ts"
import { dedupeAttachments } from "../../files/attached-files.ts"
import { toolResultAttachments } from "../../files/event-files.ts"
import { reloadHistory } from "../../history/load-history.ts"
import type { Admissions } from "../../runs/admissions.ts"
import { isRunEnd, withRunEvent } from "../../runs/run-record.ts"
import { workspaceOf } from "../../session-workspace.ts"
import { isSessionRemoved } from "../../sessions/session-tracking.ts"
import { toMillis } from "../../to-millis.ts"
import type { RunRecord } from "../../types.ts"
import { changeTurn } from "../change-turn.ts"
import { isRunOver } from "../ended-runs.ts"
import { noteProgress } from "../progress.ts"
import { beginTurn, endTurn, type SessionTurn } from "../transitions.ts"
import { promptOfRun, resumedRuns } from "../turn-messages.ts"

const finalReloadDelayMs = 1500
let finalReload: ReturnType<typeof setTimeout> | undefined

/** Records an event of a run, and changes the turn of its session. */
export function handleRuntimeEvent(event: RuntimeEvent): void {
  const { runId, resumedFromRunId } = event
  if (resumedFromRunId) resumedRuns.set(runId, resumedFromRunId)
  const chat = getChat()
  const { runtimeRuns: before, admissions, currentSessionKey, activeRunId } = chat
  const ofTurn = runId === activeRunId ? currentSessionKey : undefined
  // The event's own key comes first, then the one recorded for the run, then the open session if
  // the run is its active one.
  const sessionKey = event.sessionKey ?? before[runId]?.sessionKey ?? ofTurn
  const runtimeRuns = withRunEvent(before, event)
  // Without a session, the record is still kept, but no turn changes. For a removed session, not
  // even the record is stored.
  if (sessionKey === undefined) setChat({ runtimeRuns })
  if (sessionKey === undefined || isSessionRemoved(sessionKey)) return
  // Judged by the chat as it was before this event. With the new records, the event that ends a
  // run could make itself count as late.
  const isLate = isRunOver(chat, runId)
  const isShown = sessionKey === currentSessionKey
  const change = (turn: SessionTurn) =>
    turnChange(turn, event, { sessionKey, admissions, runtimeRuns, isLate })
  // The records go along as `others`, so they and the turn change in the same update. Unchanged
  // records are left out, which lets `changeTurn` skip an empty update.
  changeTurn(sessionKey, change, runtimeRuns === before ? {} : { runtimeRuns })
  if (!isShown) return

  if (!isLate) noteProgress()
  // Only the history has prompts from messengers and scheduled tasks.
  if (event.type === "run.started" && !isLate && !promptOfRun(chat.messages, runId)) reloadHistory()
  // The gateway may write a turn's last message after it has reported the end.
  if (!isRunEnd(event)) return
  // Each end restarts the wait: ends at 0 and 1000 ms lead to one reload at 2500 ms.
  clearTimeout(finalReload)
  finalReload = setTimeout(reloadIfIdle, finalReloadDelayMs, sessionKey)
}

/**
 * Checked when the timer fires, since by then the user may have opened another session or sent a
 * new message.
 */
function reloadIfIdle(sessionKey: string): void {
  const { currentSessionKey, sending } = getChat()
  if (sessionKey === currentSessionKey && !sending) reloadHistory()
}

interface Known {
  sessionKey: string
  admissions: Admissions
  runtimeRuns: Record<string, RunRecord>
  /** Whether the run had already ended before the event. */
  isLate: boolean
}

function turnChange(turn: SessionTurn, event: RuntimeEvent, known: Known): Partial<SessionTurn> {
  const { type, runId } = event
  const isOfTurn = turn.activeRunId === runId
  if (type === "run.continuation_requested") {
    // Applies even if the run counts as over or isn't the active one, since the run is to go on.
    // The fields after `beginTurn` override its values.
    return { ...beginTurn(turn, runId), sending: true, pendingFinal: true, error: null, runError: null }
  }
  if (type === "run.started") {
    const startedAt = event.startedAt ?? event.ts
    return known.isLate ? {} : beginTurn(turn, runId, startedAt && toMillis(startedAt))
  }
  if (isRunEnd(event)) {
    // The end of another run must not end the turn in progress.
    if (!isOfTurn) return {}
    // The failure comes last, so that its reason overrides the error fields from `endTurn`.
    return { ...endTurn(turn, known), ...failureChange(event) }
  }
  if (!isOfTurn || known.isLate) return {}
  const files =
    type === "tool.completed"
      ? toolResultAttachments(event, known.runtimeRuns[runId]?.events ?? [], workspaceOf(known.sessionKey))
      : []
  // New output or tool activity shows that the run goes on, so an earlier error is cleared.
  const isProgress = type.endsWith(".delta") || type.startsWith("tool.")
  return {
    ...(isProgress && (turn.error || turn.runError) && { error: null, runError: null }),
    ...(files.length > 0 && { pendingToolImages: dedupeAttachments([...turn.pendingToolImages, ...files]) }),
  }
}

/**
 * A failed end without an error text gives an empty change, which leaves the result of `endTurn`
 * as it is.
 */
function failureChange(event: RuntimeEvent): Partial<SessionTurn> {
  const reason =
    event.type === "run.ended" && event.status === "error"
      ? event.error
      : event.type === "run.blocked" && event.reason
  return reason ? { error: null, runError: reason } : {}
}
