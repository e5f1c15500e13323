import type { ChatAdmission } from "../../../common/chat-admission.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { getChat } from "../chat-store.ts"
import { reloadHistory } from "../history/load-history.ts"
import { isSessionRemoved } from "../sessions/session-tracking.ts"
import { changeTurn } from "../turn/change-turn.ts"
import { stoppedRuns } from "../turn/ended-runs.ts"
import { beginTurn, endTurn, type SessionTurn } from "../turn/transitions.ts"
import {
  type Admissions,
  activeAdmission,
  interruptedAdmissions,
  isUnfinished,
  withAdmissions,
} from "./admissions.ts"
import { withoutOldRuns } from "./run-fields.ts"

const timeoutMs = 10_000

export function handleAdmission(admission: ChatAdmission): void {
  const { admissions } = getChat()
  const changed = withAdmissions(admissions, [admission])
  if (changed !== admissions) applyAdmissions(admission.sessionKey, changed)
}

function applyAdmissions(sessionKey: string, admissions: Admissions): void {
  if (isSessionRemoved(sessionKey)) return
  changeTurn(sessionKey, turn => turnChangesBy(turn, { sessionKey, admissions }), {
    admissions: withoutOldRuns(admissions, sessionKey, admission => !isUnfinished(admission)),
  })
}

/**
 * Returns the changes to a session's turn. If the gateway is answering a prompt, the turn becomes that prompt's. If the
 * turn's own prompt is over, the turn ends. If the session is idle, the turn of the next queued prompt begins.
 */
function turnChangesBy(
  turn: SessionTurn,
  known: { sessionKey: string; admissions: Admissions },
): Partial<SessionTurn> {
  const next = activeAdmission(known.admissions, known.sessionKey)
  const ofTurn = Object.values(known.admissions).filter(({ runId }) => runId === turn.activeRunId)
  if (next?.state === "running" && !stoppedRuns.has(next.runId)) return beginTurn(turn, next.runId)
  if (ofTurn.length > 0 && !ofTurn.some(isUnfinished)) return endTurn(turn, known)
  return next && !turn.sending && !stoppedRuns.has(next.runId) ? beginTurn(turn, next.runId) : {}
}

/** Requests a session's unfinished admissions. Events may have been missed while the connection was lost. */
export async function refreshAdmissions(sessionKey: string, agentId?: string): Promise<void> {
  const requestedAt = Date.now()
  try {
    const response = (await hostApi.gateway.rpc(
      "chat.admissions",
      { sessionKey, ...(agentId && { agentId }) },
      timeoutMs,
    )) as { admissions?: unknown } | undefined
    if (!Array.isArray(response?.admissions)) throw new Error("The gateway answered without admissions")
    const listed: ChatAdmission[] = response.admissions
    const { activeRunId, admissions } = getChat()
    const interrupted = interruptedAdmissions(admissions, sessionKey, { listed, requestedAt })
    applyAdmissions(sessionKey, withAdmissions(admissions, [...listed, ...interrupted]))
    // The end of this run was missed, and its last messages may have been, too.
    const chat = getChat()
    if (chat.currentSessionKey === sessionKey && chat.activeRunId !== activeRunId) reloadHistory()
  } catch (error) {
    console.warn("[chat-admission] Failed to refresh admissions:", error)
  }
}
