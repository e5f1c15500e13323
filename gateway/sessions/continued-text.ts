import type { Message } from "../protocol/messages.ts"
import { isNotice, type TranscriptRecord } from "./transcript.ts"

const truncationReasons: unknown[] = ["length", "aborted", "error"]

/**
 * Whether a text at this position continues the truncated text before it. They are two messages, but one text for the
 * reader.
 */
export function continuesTruncatedText(
  records: readonly TranscriptRecord[],
  position = records.length,
): boolean {
  for (let index = position - 1; index >= 0; index--) {
    const record = records[index]!
    if (record.type !== "message" || !record.message || isNotice(record.message)) continue
    const { message } = record
    if (message.role !== "assistant") return false
    if (hasTextOrCall(message)) return truncationReasons.includes(message.stopReason)
  }
  return false
}

/** Whether a message has a text or a tool call. Reasoning alone is no reply, and isn't sent to the model again. */
export const hasTextOrCall = ({ content }: Message) =>
  content.some(block => block.type === "toolCall" || (block.type === "text" && block.text.trim()))
