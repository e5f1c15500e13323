import type { AcpTimeline } from "../timeline/types.ts"
import { setTimeline } from "./attachments.ts"
import { promptsOf } from "./kept-prompts.ts"
import { isReplyGoing } from "./prompt-view.ts"
import { getSession, isShown } from "./state.ts"
import type { AcpSessionState } from "./types.ts"

/** What the page has of a session beside its prompts. */
export type SessionContent = Pick<
  AcpSessionState,
  "generation" | "pendingImageGenerationTaskIds" | "timeline" | "turnTimingsByUserMessageId"
>

/**
 * The sessions with work in flight that aren't shown, or are being loaded again, by session key. Their events keep
 * them current.
 */
export const backgroundSessions = new Map<string, SessionContent>()

/** Before another session is shown: what this one has in flight goes on in the background. */
export function keepInBackground(): void {
  const session = getSession()
  const { activeSessionKey: key, loading, recovery, pendingImageGenerationTaskIds: images } = session
  // While it loads, the session in the background is the whole one.
  if (!key || loading) return
  const isAtWork = promptsOf(key).some(prompt => prompt.stage === "waiting" || isReplyGoing(prompt))
  if (isAtWork || recovery || images.length > 0) backgroundSessions.set(key, contentOf(session))
}

export function contentOf(session: SessionContent): SessionContent {
  const { generation, pendingImageGenerationTaskIds, timeline, turnTimingsByUserMessageId } = session
  return { generation, pendingImageGenerationTaskIds, timeline, turnTimingsByUserMessageId }
}

/** Loading the session again brings all of it. */
export function forgetBackground({ sessionKey, generation }: Place): void {
  if (backgroundSessions.get(sessionKey)?.generation === generation) backgroundSessions.delete(sessionKey)
}

interface Place {
  sessionKey: string
  generation?: number
}

/** Changes what this load of the session built, wherever it is. Answers where that was. */
export function changeSession(
  { sessionKey, generation = -1 }: Place,
  change: (session: SessionContent) => Partial<SessionContent>,
): "shown" | "background" | undefined {
  if (isShown(sessionKey, generation)) {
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

export const changeTimelineOf = (place: Place, change: (timeline: AcpTimeline) => AcpTimeline) =>
  changeSession(place, ({ timeline }) => ({ timeline: change(timeline) }))
