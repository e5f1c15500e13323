import { isPlainObject } from "../../../common/plain-object.ts"
import { fileDataOf } from "../../../common/prompt-files.ts"

/** A message of a transcript, as the gateway has written it. */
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
  /** The original blocks of a user's message. */
  prompt?: unknown
}

/** Returns undefined for a line that is truncated, of another kind or no JSON. */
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

/** Returns a message with the files that were sent with it, in the form of the gateway's own history. */
export function messageWithFiles({ message, prompt }: TranscriptRecord): TranscriptMessage {
  const blocks = Array.isArray(prompt) ? prompt.filter(isPlainObject) : []
  const files = blocks.flatMap<object>(block => {
    const { described, fileName = block.name } = fileDataOf(block)
    const { uri, mimeType } = block
    return described ?? (uri ? [{ uri, mimeType, fileName }] : [])
  })
  return files.length > 0 ? { ...message, files } : message
}

/** Returns epoch milliseconds. Small numbers are seconds, strings are dates. */
export function millisecondsOf(timestamp: unknown): number | undefined {
  if (typeof timestamp === "number") {
    if (!Number.isFinite(timestamp)) return undefined
    return timestamp < 1e12 ? timestamp * 1000 : timestamp
  }
  if (typeof timestamp !== "string" || !timestamp.trim()) return undefined
  const time = Date.parse(timestamp)
  return Number.isNaN(time) ? undefined : time
}
