import i18next from "i18next"
import {
  type AcpFailure,
  type AcpLoadResult,
  type AcpPromptResult,
  sessionNotLoaded,
} from "../../../common/host/chat.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { adoptGeneration, setTimeline } from "./attachments.ts"
import { isCurrentAttempt, isSameAttempt, withAttemptId } from "./attempts.ts"
import { hostAnswer } from "./host-answer.ts"
import { forgetPrompt, keepPrompt, type SentPrompt } from "./kept-prompts.ts"
import { backgroundSessions, currentAttempts, openSends, type PromptAttempt } from "./memory.ts"
import { cancelOpenPermissions } from "./permission-items.ts"
import { removePrompt, showPrompt } from "./prompt-echo.ts"
import { completeTiming, withRunState } from "./run-state.ts"
import { getSession, isShown, setSession } from "./state.ts"
import { supplementTurn } from "./transcript/supplement.ts"

interface Sending {
  prompt: SentPrompt
  attempt: PromptAttempt
  startedAtMs: number
  /** It was shown as queued or failed before: it stays, whatever becomes of it. */
  isRepeated: boolean
}

/** Sends a prompt of the shown session and sees its turn through. True when the agent accepted it. */
export async function deliverPrompt(prompt: SentPrompt, isRepeated: boolean): Promise<boolean> {
  let sending = begin(prompt, isRepeated)
  let answer = await send(sending)
  if (!answer.success && answer.error === sessionNotLoaded) {
    const reopened = await reopenSession(sending.attempt)
    if (reopened.success) {
      sending = begin(prompt, isRepeated)
      answer = await send(sending)
    } else answer = reopened
  }
  return settle(sending, answer)
}

function begin(prompt: SentPrompt, isRepeated: boolean): Sending {
  const { sessionKey, messageId } = prompt
  const session = getSession()
  const { generation } = session
  const attempt = {
    sessionKey,
    generation,
    messageId,
    promptAttemptId: `prompt-attempt:${crypto.randomUUID()}`,
  }
  const startedAtMs = Date.now()
  keepPrompt(prompt)
  currentAttempts.set(sessionKey, attempt)
  openSends.set(sessionKey, attempt)

  const { [messageId]: _delivery, ...promptDeliveries } = session.promptDeliveries
  setTimeline(showPrompt(session.timeline, prompt), {
    sending: true,
    recovering: false,
    recovery: null,
    error: null,
    promptDeliveries,
    turnTimingsByUserMessageId: {
      ...session.turnTimingsByUserMessageId,
      [messageId]: { source: "live", status: "running", startedAtMs },
    },
  })
  return { prompt, attempt, startedAtMs, isRepeated }
}

function send({ prompt, attempt }: Sending): Promise<AcpPromptResult> {
  const { promptAttemptId } = attempt
  return hostAnswer(hostApi.chat.sendAcpPrompt({ ...prompt, promptAttemptId }), "ACP prompt failed")
}

/** The transcript stays on screen: only the agent's process has to get to know the session again. */
async function reopenSession({ sessionKey, generation }: PromptAttempt): Promise<AcpLoadResult> {
  const refusal: AcpFailure = { success: false, error: sessionNotLoaded }
  const { workspaceRoot, cwd } = getSession()
  if (!isShown(sessionKey, generation) || !workspaceRoot || !cwd) return refusal
  const call = hostApi.chat.loadAcpSession({ sessionKey, workspaceRoot, cwd })
  const answer = await hostAnswer(call, "ACP session load failed")
  if (!isShown(sessionKey, generation)) return refusal
  if (answer.success) adoptGeneration(answer.generation)
  return answer
}

function settle(sending: Sending, answer: AcpPromptResult): boolean {
  const { attempt } = sending
  const { sessionKey } = attempt
  if (openSends.get(sessionKey) === attempt) openSends.delete(sessionKey)
  if (!isCurrentAttempt(attempt)) return answer.success

  const isInView = isShown(sessionKey, attempt.generation)
  const session = isInView ? getSession() : backgroundSessions.get(sessionKey)
  const recovery = answer.success && answer.recovery && withAttemptId(answer.recovery)
  const isRecovering = session?.recovery && isSameAttempt(session.recovery, attempt)
  const hasEnded = session?.turnTimingsByUserMessageId[attempt.messageId]?.status === "complete"
  if (session?.generation === attempt.generation && recovery && !isRecovering && !hasEnded) {
    if (isInView) setSession(withRunState(getSession(), recovery))
    else backgroundSessions.set(sessionKey, withRunState(session, recovery))
  } else if (!isRecovering) {
    if (isInView) endTurn(sending, answer)
    else endTurnInBackground(sending, answer)
  }
  return answer.success
}

function endTurn({ attempt, startedAtMs, isRepeated }: Sending, answer: AcpPromptResult): void {
  const { sessionKey, messageId } = attempt
  const { timeline, turnTimingsByUserMessageId, promptDeliveries } = getSession()
  const ended = { sending: false, recovering: false, recovery: null }
  const { [messageId]: _timing, ...otherTimings } = turnTimingsByUserMessageId
  currentAttempts.delete(sessionKey)

  if (answer.success) {
    setSession({
      ...ended,
      timeline: cancelOpenPermissions(timeline),
      turnTimingsByUserMessageId: { ...otherTimings, [messageId]: completeTiming(startedAtMs) },
    })
    // A reply that was stopped can be asked for again.
    if (promptDeliveries[messageId]?.status !== "failed") forgetPrompt(messageId)
    supplementTurn({ sessionKey, generation: attempt.generation }, messageId)
    return
  }

  const { [messageId]: _delivery, ...otherDeliveries } = promptDeliveries
  const hasTimedOut = answer.errorCode === "upstream_timeout"
  const error = hasTimedOut ? i18next.t("chat:acp.upstreamTimeout") : answer.error
  const stays = hasTimedOut || isRepeated
  if (!stays) forgetPrompt(messageId)
  setSession({
    ...ended,
    error,
    timeline: cancelOpenPermissions(stays ? timeline : removePrompt(timeline, messageId)),
    turnTimingsByUserMessageId: otherTimings,
    // What the composer takes back can't be repeated from the transcript.
    promptDeliveries: stays
      ? { ...otherDeliveries, [messageId]: { status: "failed", error } }
      : otherDeliveries,
  })
}

function endTurnInBackground({ attempt, isRepeated }: Sending, answer: AcpPromptResult): void {
  const { sessionKey, messageId } = attempt
  currentAttempts.delete(sessionKey)
  // Loading the session again brings all of the turn.
  backgroundSessions.delete(sessionKey)
  // The composer takes back what was just typed, but knows nothing of a repeated prompt.
  if (answer.success || !isRepeated) forgetPrompt(messageId)
}
