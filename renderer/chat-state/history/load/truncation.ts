/** The gateway truncates long messages. The transcript on disk has the whole text. */

import { contentBlocksText } from "../../message-text/message-content.ts"
import type { ChatMessage, ContentBlock } from "../../types.ts"
import { fetchTranscriptHistory } from "./read-stored-messages.ts"

/**
 * Each marker counts only at the very end of a text, so one quoted in the middle is no sign of
 * truncation. The line break before it belongs to the marker.
 */
const markers = [
  /\n?\.\.\.\(truncated\)\.\.\.$/,
  /\n?…\(truncated\)…$/,
  /\n?\[chat\.history omitted: message too large\]$/,
]

export const isTruncatedText = (text: string): boolean => markers.some(marker => marker.test(text))

export const stripTruncationMarkers = (text: string): string =>
  markers.reduce((rest, marker) => rest.replace(marker, ""), text)

/**
 * Characters. From this length on, a truncated text is completed even if its counterpart on disk starts differently.
 */
const minMatchLength = 64

/**
 * The text on disk must be longer than what is left without the marker, and not be truncated
 * itself. For "Hello\n...(truncated)..." the rest is "Hello", so "Hello, world" is accepted and
 * "Good evening" is not, as 5 characters are below the minimum of 64.
 */
function isWholeOf(full: string, current: string): boolean {
  if (!isTruncatedText(current) || isTruncatedText(full)) return false
  const start = stripTruncationMarkers(current)
  return full.length > start.length && (full.startsWith(start) || start.length >= minMatchLength)
}

type Content = ChatMessage["content"]

/**
 * Returns `current` itself if nothing is completed, since callers compare by identity to detect a
 * change.
 */
export function repairTruncatedContent(current: Content, full: Content): Content {
  if (typeof current === "string" && typeof full === "string")
    return isWholeOf(full, current) ? full : current
  if (!Array.isArray(current) || !Array.isArray(full)) return current
  // Blocks can't be paired by position if their numbers differ, so the joined texts are compared
  // and the blocks from disk are taken all together or not at all.
  if (current.length !== full.length) {
    return isWholeOf(contentBlocksText(full), contentBlocksText(current)) ? full : current
  }
  const repaired = current.map((block, index) => repairBlock(block, full[index]))
  return repaired.some((block, index) => block !== current[index]) ? repaired : current
}

function repairBlock(block: ContentBlock, full: ContentBlock | undefined): ContentBlock {
  if (block?.type !== "text" || full?.type !== "text") return block
  const [text, whole] = [block.text, full.text]
  return typeof text === "string" && typeof whole === "string" && isWholeOf(whole, text)
    ? { ...block, text: whole }
    : block
}

/**
 * The prefixes keep ids apart from the substitute made of role and timestamp, which messages
 * without an id use.
 */
const messageKey = ({ id, role, timestamp }: ChatMessage) =>
  id ? `id:${id}` : `rt:${role}|${timestamp ?? ""}`

export function repairTruncatedMessages(
  messages: ChatMessage[],
  full: readonly ChatMessage[],
): ChatMessage[] {
  if (!messages.length || !full.length) return messages
  const byKey = new Map(full.map(message => [messageKey(message), message]))
  return messages.map((message, index) => {
    // A message whose key isn't found on disk is compared with the one at the same position. The
    // content check then decides whether its text is used.
    const whole = byKey.get(messageKey(message)) ?? full[index]
    const content = whole ? repairTruncatedContent(message.content, whole.content) : message.content
    return content === message.content ? message : { ...message, content }
  })
}

const isTruncated = ({ content }: ChatMessage) => isTruncatedText(contentBlocksText(content))

/** Completes truncated messages with their text on disk or, failing that, with the text of the `shown` messages. */
export async function repairTruncatedHistory(
  sessionKey: string,
  messages: ChatMessage[],
  limit: number,
  shown: readonly ChatMessage[] = [],
): Promise<ChatMessage[]> {
  // Without a truncated message, the disk isn't read at all.
  if (!messages.some(isTruncated)) return messages
  const repaired = repairTruncatedMessages(messages, await fetchTranscriptHistory(sessionKey, limit))
  // The second pass can't undo the first, because a text without a marker is left as it is.
  return repaired.some(isTruncated) ? repairTruncatedMessages(repaired, shown) : repaired
}
