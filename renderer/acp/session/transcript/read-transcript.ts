import type { TranscriptTurnTiming } from "../../../../common/host/sessions.ts"
import { joinInterruptedReplies } from "../../../chat-state/message-text/interrupted-replies.ts"
import type { ChatMessage } from "../../../chat-state/types.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { trace } from "../trace.ts"
import type { SessionRef } from "../types.ts"

export interface TranscriptReading extends SessionRef {
  id: number
  /** The id of the prompt whose turn is supplemented. If absent, all turns are. */
  liveMessageId?: string
  isCurrent(): boolean
}

export interface Transcript {
  messages: readonly unknown[]
  timings: readonly TranscriptTurnTiming[]
}

const maxMessages = 1000

/**
 * Reads the gateway's transcript of the session. Returns undefined if nothing could be read, or if the result is
 * outdated.
 */
export async function readTranscript(reading: TranscriptReading): Promise<Transcript | undefined> {
  const { sessionKey, liveMessageId } = reading
  const record = (event: string, reason?: string) =>
    trace(`brantlix-media:${event}`, "projection", reading, {
      source: "brantlix-media",
      ...(reason && { reason }),
    })
  record("history-request-started", liveMessageId ? "live" : "historical")
  const [history, durations] = await Promise.allSettled([
    hostApi.sessions.history({ sessionKey, limit: maxMessages }),
    // The page itself measures the turns that it follows.
    liveMessageId ? undefined : hostApi.sessions.turnTimings({ sessionKey, limit: maxMessages }),
  ])
  const timings =
    (durations.status === "fulfilled" && durations.value?.success && durations.value.timings) || []
  const messages = history.status === "fulfilled" && history.value.success && history.value.messages
  if (!reading.isCurrent()) {
    record("projection-stale", messages ? "history-response-stale" : "history-failure-stale")
    return undefined
  }
  if (Array.isArray(messages)) return { messages: joinInterruptedReplies(messages as ChatMessage[]), timings }
  record("history-request-failed", "request-failed")
  return timings.length > 0 ? { messages: [], timings } : undefined
}
