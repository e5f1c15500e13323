import { type BackgroundSession, backgroundSessions, queuedPrompts } from "./memory.ts"
import { getSession } from "./state.ts"

/** Before another session is shown: what this one has in flight goes on in the background. */
export function keepInBackground(): void {
  const session = getSession()
  const { activeSessionKey: key, loading } = session
  // While it loads, the session in the background is the whole one.
  if (!key || loading) return
  const hasWork =
    session.sending ||
    session.recovery !== null ||
    session.pendingImageGenerationTaskIds.length > 0 ||
    queuedPrompts.has(key)
  if (hasWork) backgroundSessions.set(key, runningPart(session))
}

/** What a session in the background keeps of what was shown, and gives back. */
export function runningPart(session: BackgroundSession): BackgroundSession {
  return {
    generation: session.generation,
    sending: session.sending,
    recovering: session.recovering,
    recovery: session.recovery,
    pendingImageGenerationTaskIds: session.pendingImageGenerationTaskIds,
    timeline: session.timeline,
    turnTimingsByUserMessageId: session.turnTimingsByUserMessageId,
    promptDeliveries: session.promptDeliveries,
  }
}

export function changeBackground(
  sessionKey: string,
  generation: number,
  change: (session: BackgroundSession) => BackgroundSession,
): boolean {
  const session = backgroundSessions.get(sessionKey)
  if (session?.generation !== generation) return false
  backgroundSessions.set(sessionKey, change(session))
  return true
}
