import type { SessionSummary } from "../../../common/host/sessions.ts"
import { isMainSessionKey } from "../../../common/session-keys.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { getChat, setChat } from "../chat-store.ts"
import { isHeartbeatPollText } from "../message-text/internal-texts.ts"
import type { ChatSessionSummary } from "../types.ts"
import { truncateTitle } from "./title-text.ts"

const classificationTimeoutMs = 1500

/**
 * Requests summaries of transcripts, which the host reads from disk. They have the user's first text, for the title,
 * and the time of the last message.
 */
export async function fetchSessionSummaries(sessionKeys: string[]): Promise<SessionSummary[]> {
  if (!sessionKeys.length) return []
  const response = await hostApi.sessions.summaries({ sessionKeys })
  return Array.isArray(response?.summaries) ? response.summaries : []
}

/** Returns the sessions that only contain heartbeat polls, by which a gateway regularly checks for work. */
export async function classifyHeartbeatOnlySessions(
  sessions: readonly ChatSessionSummary[],
): Promise<Set<string>> {
  const candidates = sessions.filter(({ lastMessagePreview }) => isHeartbeatPollText(lastMessagePreview))
  if (!candidates.length) return new Set()
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<null>(resolve => {
    timer = setTimeout(() => resolve(null), classificationTimeoutMs)
  })
  try {
    const summaries = await Promise.race([fetchSessionSummaries(candidates.map(({ key }) => key)), timeout])
    if (!summaries) console.warn("[session summaries] heartbeat classification timed out")
    return new Set(
      summaries?.filter(({ heartbeatOnly }) => heartbeatOnly).map(({ sessionKey }) => sessionKey),
    )
  } catch (error) {
    console.warn("[session summaries] heartbeat classification failed:", error)
    return new Set()
  } finally {
    clearTimeout(timer)
  }
}

/** Takes over titles and times from the transcripts. Existing titles stay. */
export function applySessionSummaries(summaries: readonly SessionSummary[]): void {
  const { sessionLabels, sessionLastActivity } = getChat()
  const labels = { ...sessionLabels }
  const activity = { ...sessionLastActivity }
  let hasNewLabel = false
  let hasNewActivity = false
  for (const { sessionKey, firstUserText, lastTimestamp } of summaries) {
    const title = truncateTitle(firstUserText)
    if (title && !labels[sessionKey]?.trim()) {
      labels[sessionKey] = title
      hasNewLabel = true
    }
    if (Number.isFinite(lastTimestamp) && activity[sessionKey] !== lastTimestamp) {
      activity[sessionKey] = lastTimestamp!
      hasNewActivity = true
    }
  }
  setChat({
    ...(hasNewLabel && { sessionLabels: labels }),
    ...(hasNewActivity && { sessionLastActivity: activity }),
  })
}

/** Reloads titles and times, except for the open session and main sessions. */
export async function refreshSessionSummaries(): Promise<void> {
  const { sessions, currentSessionKey } = getChat()
  const keys = sessions
    .map(({ key }) => key)
    .filter(key => !isMainSessionKey(key) && key !== currentSessionKey)
  try {
    applySessionSummaries(await fetchSessionSummaries(keys))
  } catch (error) {
    console.warn("[session summaries] refresh failed:", error)
  }
}
