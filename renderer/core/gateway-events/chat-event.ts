/** An event of a reply, as the gateway sends it to its chat clients. */
export interface ChatEvent {
  runId?: string
  sessionKey?: string
  seq?: number
  /** Usually "delta", "final", "error" or "aborted". */
  state?: string
  message?: unknown
  stream?: unknown
  [field: string]: unknown
}

export type Fields = Record<string, unknown>

export const isPlainObject = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value)
