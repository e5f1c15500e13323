import type { Message } from "../protocol/messages.ts"
import { isNotice, type TranscriptRecord } from "./transcript.ts"

const cutReasons: unknown[] = ["length", "aborted", "error"]

/**
 * Whether a text in this place goes on with the one before it, which was cut. Each has a message of its own, and for
 * the reader they are one.
 */
export function followsCutText(records: readonly TranscriptRecord[], place = records.length): boolean {
  for (let index = place - 1; index >= 0; index--) {
    const record = records[index]!
    if (record.type !== "message" || !record.message || isNotice(record.message)) continue
    const { message } = record
    if (message.role !== "assistant") return false
    if (says(message)) return cutReasons.includes(message.stopReason)
  }
  return false
}

/** A thought alone is no answer, and is not sent again. */
export const says = ({ content }: Message) =>
  content.some(block => block.type === "toolCall" || (block.type === "text" && block.text.trim()))
