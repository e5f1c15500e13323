import { isPlainObject } from "../../core/plain-object.ts"

/** One message of a transcript as the gateway wrote it. */
export interface TranscriptMessage {
  role?: unknown
  content?: unknown
  timestamp?: unknown
  provenance?: unknown
  [field: string]: unknown
}

export interface TranscriptRecord {
  id?: string
  timestamp?: unknown
  message: TranscriptMessage
  /** The blocks that a user's message was sent in. */
  prompt?: unknown
}

/** Nothing for a line that is cut, of another kind, or no JSON at all. */
export function parseMessageRecord(line: string): TranscriptRecord | undefined {
  try {
    const record: unknown = JSON.parse(line)
    if (!isPlainObject(record) || record.type !== "message" || !isPlainObject(record.message))
      return undefined
    const { id, timestamp, message, prompt } = record
    return { ...(typeof id === "string" && { id }), timestamp, message, prompt }
  } catch {
    return undefined
  }
}

/** Epoch milliseconds. Small numbers are seconds, texts are dates. */
export function millisecondsOf(timestamp: unknown): number | undefined {
  if (typeof timestamp === "number") {
    if (!Number.isFinite(timestamp)) return undefined
    return timestamp < 1e12 ? timestamp * 1000 : timestamp
  }
  if (typeof timestamp !== "string" || !timestamp.trim()) return undefined
  const time = Date.parse(timestamp)
  return Number.isNaN(time) ? undefined : time
}
