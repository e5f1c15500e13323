import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import { type BackgroundSession, currentAttempts, type PromptAttempt } from "./memory.ts"

type AttemptIdentity = PromptAttempt | AcpRunRecoveryEnvelope

export function isSameAttempt(one: AttemptIdentity, other: AttemptIdentity): boolean {
  return (
    one.sessionKey === other.sessionKey &&
    one.generation === other.generation &&
    one.messageId === other.messageId &&
    one.promptAttemptId === other.promptAttemptId
  )
}

export function isCurrentAttempt(attempt: PromptAttempt): boolean {
  return currentAttempts.get(attempt.sessionKey)?.promptAttemptId === attempt.promptAttemptId
}

/** The host leaves the attempt's id out when it never got one: then it is the latest sending of the message. */
export function withAttemptId(envelope: AcpRunRecoveryEnvelope): AcpRunRecoveryEnvelope {
  const current = attemptOfMessage(envelope)
  if (envelope.promptAttemptId || !current) return envelope
  return { ...envelope, promptAttemptId: current.promptAttemptId }
}

export function isReplacedAttempt(envelope: AcpRunRecoveryEnvelope): boolean {
  const current = attemptOfMessage(envelope)
  return current !== undefined && current.promptAttemptId !== envelope.promptAttemptId
}

function attemptOfMessage({ sessionKey, generation, messageId }: AcpRunRecoveryEnvelope) {
  const current = currentAttempts.get(sessionKey)
  return current?.generation === generation && current.messageId === messageId ? current : undefined
}

/** Whether the report is about the run of this session. */
export function concernsRun(
  session: Pick<BackgroundSession, "generation" | "recovery" | "turnTimingsByUserMessageId">,
  envelope: AcpRunRecoveryEnvelope,
): boolean {
  // A blocked run keeps the generation under which it was sent, also when its session was loaded anew.
  if (session.recovery) return isSameAttempt(session.recovery, envelope)
  return (
    session.generation === envelope.generation &&
    session.turnTimingsByUserMessageId[envelope.messageId]?.status === "running" &&
    attemptOfMessage(envelope)?.promptAttemptId === envelope.promptAttemptId
  )
}
