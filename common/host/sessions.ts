export interface SessionSummary {
  sessionKey: string
  firstUserText: string | null
  /** Epoch milliseconds. */
  lastTimestamp: number | null
  workspacePath: string | null
  /** Set if nobody has written in the chat, and it only contains the gateway's own polls. */
  heartbeatOnly?: true
}

/** How long a turn took. `userOccurrenceFromTail` tells turns with the same text apart: 1 is the last one. */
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
  /** Returns the latest messages of a transcript, the oldest first. */
  history(payload: TranscriptId & { limit?: number }): { success: true; messages: unknown[] } | Failure
  turnTimings(payload: {
    sessionKey: string
    limit?: number
  }): { success: true; timings: TranscriptTurnTiming[] } | Failure
}
