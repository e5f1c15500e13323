import i18next from "i18next"
import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import { concernsRun, isReplacedAttempt, withAttemptId } from "./attempts.ts"
import { keptPrompts } from "./kept-prompts.ts"
import { backgroundSessions, openSends } from "./memory.ts"
import { dequeuePrompt } from "./prompts.ts"
import { isBrokenOff, isRunActive, withRunState } from "./run-state.ts"
import { getSession, setSession } from "./state.ts"
import { trace } from "./trace.ts"
import { supplementTurn } from "./transcript/supplement.ts"
import { endsUnfinishedRun } from "./unfinished-runs.ts"
import { holdEvents } from "./updates.ts"

/** Takes the host's report on the run of a prompt. */
export function applyRecoveryEnvelope(report: AcpRunRecoveryEnvelope): void {
  const envelope = withAttemptId(report)
  const { sessionKey } = envelope
  if (isReplacedAttempt(envelope) || endsUnfinishedRun(envelope)) return

  const session = getSession()
  if (!session.loading && session.activeSessionKey === sessionKey && concernsRun(session, envelope)) {
    applyToShownRun(envelope)
    return
  }
  const background = backgroundSessions.get(sessionKey)
  if (background && concernsRun(background, envelope)) {
    backgroundSessions.set(sessionKey, withRunState(background, envelope))
    // As long as the prompt has no answer, the host still counts it as running.
    if (envelope.state === "terminal" && !openSends.has(sessionKey)) backgroundSessions.delete(sessionKey)
    return
  }
  holdEvents([{ kind: "recovery", envelope }])
}

function applyToShownRun(envelope: AcpRunRecoveryEnvelope): void {
  const { sessionKey, messageId } = envelope
  setSession(withRunState(getSession(), envelope))
  if (isRunActive(envelope)) return
  if (isBrokenOff(envelope)) showBrokenOff(envelope)
  // Otherwise the prompt's own answer does the rest.
  if (openSends.has(sessionKey)) return
  supplementTurn({ sessionKey, generation: getSession().generation }, messageId)
  dequeuePrompt(sessionKey)
}

export const brokenOffText = () => i18next.t("chat:acp.runCancelled")

function showBrokenOff(envelope: AcpRunRecoveryEnvelope): void {
  const { messageId } = envelope
  const error = brokenOffText()
  // To whoever has just stopped the reply it is no news.
  if (!getSession().cancelling) setSession({ error })
  if (!keptPrompts.has(messageId)) return
  const { promptDeliveries } = getSession()
  setSession({ promptDeliveries: { ...promptDeliveries, [messageId]: { status: "failed", error } } })
  trace("prompt:cancelled", "prompt", envelope, { messageId })
}
