import type { AcpTimeline } from "../timeline/types.ts"
import { setTimeline } from "./attachments.ts"
import { promptsOf } from "./prompt-outbox.ts"
import { isReplyGoing } from "./prompt-view.ts"
import { getSession, isShownAndLoaded } from "./session-store.ts"
import type { AcpSessionState, OutboxPrompt, SessionRef } from "./types.ts"

/** The part of a session's state that is kept while another session is shown. Its prompts are in the `outbox`. */
export type SessionContent = Pick<
  AcpSessionState,
  "generation" | "pendingImageGenerationTaskIds" | "timeline" | "turnTimingsByUserMessageId"
>

/**
 * Sessions with work in progress that aren't shown or are being reloaded, by session key. Events keep them up to date.
 */
export const backgroundSessions = new Map<string, SessionContent>()

/** Stores the shown session in the background if it has work in progress. To be called before another one is shown. */
export function keepInBackground(): void {
  const session = getSession()
  const { activeSessionKey: key, loading, recovery, pendingImageGenerationTaskIds: images } = session
  // While a session loads, its background copy is the complete one.
  if (!key || loading) return
  const isAtWork = promptsOf(key).some(prompt => prompt.stage === "waiting" || isReplyGoing(prompt))
  if (isAtWork || recovery || images.length > 0) backgroundSessions.set(key, contentOf(session))
}

export function contentOf(session: SessionContent): SessionContent {
  const { generation, pendingImageGenerationTaskIds, timeline, turnTimingsByUserMessageId } = session
  return { generation, pendingImageGenerationTaskIds, timeline, turnTimingsByUserMessageId }
}

/** Drops a session whose work is done. Loading it again restores all of it. */
export function forgetBackground({ sessionKey, generation }: SessionRef | OutboxPrompt): void {
  if (backgroundSessions.get(sessionKey)?.generation === generation) backgroundSessions.delete(sessionKey)
}

/** Changes the session if this generation of it is shown or in the background. Returns where it was. */
export function changeSession(
  { sessionKey, generation = -1 }: SessionRef | OutboxPrompt,
  change: (session: SessionContent) => Partial<SessionContent>,
): "shown" | "background" | undefined {
  if (isShownAndLoaded(sessionKey, generation)) {
    const before = getSession()
    const { timeline = before.timeline, ...others } = change(before)
    if (timeline !== before.timeline || Object.keys(others).length > 0) setTimeline(timeline, others)
    return "shown"
  }
  const session = backgroundSessions.get(sessionKey)
  if (session?.generation !== generation) return undefined
  backgroundSessions.set(sessionKey, { ...session, ...change(session) })
  return "background"
}

export const changeTimelineOf = (
  session: SessionRef | OutboxPrompt,
  change: (timeline: AcpTimeline) => AcpTimeline,
) => changeSession(session, ({ timeline }) => ({ timeline: change(timeline) }))
