import type { Message } from "../protocol/messages.ts"
import { sentFiles, withoutFolderLine } from "./summary.ts"
import { type MessageRecord, messageRecordsIn, queuedPromptsIn, readRecords } from "./transcript.ts"

/**
 * The end of a truncated text, by which the page recognises it (`isTruncatedText`) and reads the whole text from disk.
 */
const truncationMark = "…(truncated)…"

/** Returns the last `limit` messages, oldest first, with at most about `maxChars` characters of text. */
export function readHistory(sessionKey: string, limit: number, maxChars: number): Message[] {
  const records = readRecords(sessionKey)
  return shortenTexts(
    [...messageRecordsIn(records), ...queuedPromptsIn(records)].slice(-limit).map(asSent),
    maxChars,
  )
}

/** Returns a prompt as the user sent it: without the working directory, and with its files. */
function asSent({ message, prompt }: MessageRecord): Message {
  if (message.role !== "user") return message
  const files = sentFiles(prompt ?? [])
  return {
    ...message,
    ...(files.length > 0 && { files }),
    content: message.content.map(block => ({ ...block, text: withoutFolderLine(block.text) })),
  }
}

/** Truncates the longest texts to the same length, so that short ones stay whole. */
export function shortenTexts(messages: Message[], maxChars: number): Message[] {
  const lengths = messages.flatMap(message => message.content.map(block => textOfBlock(block).length))
  const longest = maxTextLength(lengths, maxChars)
  if (longest === Infinity) return messages
  const cut = <T extends Message["content"][number]>(block: T): T => {
    const text = textOfBlock(block)
    if (text.length <= longest) return block
    const shorter = text.slice(0, Math.max(0, longest - truncationMark.length)) + truncationMark
    return { ...block, [block.type === "thinking" ? "thinking" : "text"]: shorter }
  }
  return messages.map(message => ({ ...message, content: message.content.map(cut) }) as Message)
}

function textOfBlock(block: Message["content"][number]) {
  if (block.type === "text") return block.text
  return block.type === "thinking" ? block.thinking : ""
}

/** Returns the length to which texts must be truncated for the sum to fit, or Infinity if all of them fit. */
function maxTextLength(lengths: number[], most: number): number {
  let left = most
  const ascending = lengths.toSorted((one, other) => one - other)
  for (const [index, length] of ascending.entries()) {
    const share = Math.floor(left / (ascending.length - index))
    if (length > share) return share
    left -= length
  }
  return Infinity
}
