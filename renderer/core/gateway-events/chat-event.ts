/**
 * What the gateway reports about a reply in the Legacy chat, in a task or through a messenger. The chat page gets an
 * `AcpSessionUpdateEnvelope` instead.
 */
export interface ChatEvent {
  runId?: string
  sessionKey?: string
  seq?: number
  /** "started", "delta", "final", "error" or "aborted". */
  state?: string
  message?: unknown
  stream?: unknown
  [field: string]: unknown
}
