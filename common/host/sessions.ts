export interface SessionSummary {
  sessionKey: string
  firstUserText: string | null
  /** Epoch milliseconds. */
  lastTimestamp: number | null
  workspacePath: string | null
  /** Nobody wrote in it, the gateway only polled it. */
  heartbeatOnly?: true
}

/** How long one of the user's turns took. Turns with the same text are counted from the end. */
export interface TranscriptTurnTiming {
  normalizedUserText: string
  userOccurrenceFromTail: number
  durationMs: number
}

interface Failure {
  success: false
  error: string
}

type SessionId = { id: string } | { sessionKey: string }
type TranscriptId = { sessionKey: string } | { agentId: string; sessionId: string }

export interface SessionsActions {
  delete(payload: SessionId): { success: true } | Failure
  rename(payload: SessionId & ({ title: string } | { label: string })): { success: true } | Failure
  summaries(payload: { sessionKeys: string[] }): { success: true; summaries: SessionSummary[] }
  /** The last messages as the gateway wrote them, the oldest first. */
  history(payload: TranscriptId & { limit?: number }): { success: true; messages: unknown[] } | Failure
  turnTimings(payload: {
    sessionKey: string
    limit?: number
  }): { success: true; timings: TranscriptTurnTiming[] } | Failure
}
