/** Finds a sent message in the history, where its text can be different. */

import { contentBlocksText } from "../../message-text/message-content.ts"
import { cleanUserMessageText } from "../../message-text/user-text.ts"
import { toMillis } from "../../to-millis.ts"
import type { ChatMessage } from "../../types.ts"

/** Milliseconds by which the times of a sent message and its copy in the history may differ. */
const userMessageMatchWindowMs = 120_000

/** The texts that replace an empty one: what the page shows, and what it sends. */
const placeholderText = /^(?:\(file attached\)|Process the attached file\(s\)\.)$/i

const plainText = ({ content }: ChatMessage): string =>
  cleanUserMessageText(contentBlocksText(content)).replace(/\s+/g, " ").trim().replace(placeholderText, "")

const filesOf = ({ _attachedFiles = [] }: ChatMessage): string =>
  _attachedFiles
    .map(({ filePath, fileName, mimeType, fileSize }) => filePath ?? `${fileName}|${mimeType}|${fileSize}`)
    .sort()
    .join("::")

export const isSameUserText = (one: ChatMessage, other: ChatMessage): boolean =>
  plainText(one) === plainText(other)

/** Whether two prompts have the same text and the same files. */
export const isSamePrompt = (one: ChatMessage, other: ChatMessage): boolean =>
  isSameUserText(one, other) && filesOf(one) === filesOf(other)

const carriesFiles = ({ content }: ChatMessage) =>
  /\[media attached:|\[\s*Image\s*\]/i.test(contentBlocksText(content))

/**
 * Whether a message of the history is the one that was sent. Unless both have an id, their text, files and time count.
 */
export function matchesPendingUserMessage(
  candidate: ChatMessage,
  sent: ChatMessage,
  sentAt: number,
): boolean {
  if (candidate.role !== "user") return false
  if (candidate.id && sent.id) return candidate.id === sent.id
  const [text, sentText] = [plainText(candidate), plainText(sent)]
  const [files, sentFiles] = [filesOf(candidate), filesOf(sent)]
  const isSameText = text !== "" && text === sentText
  const isSameFiles = files !== "" && files === sentFiles
  if (isSameText && isSameFiles) return true

  const { timestamp } = candidate
  const isNear = timestamp === undefined || Math.abs(toMillis(timestamp) - sentAt) < userMessageMatchWindowMs
  if (!isNear) return false
  if (isSameText) return !files || !sentFiles
  if (isSameFiles) return !text || !sentText
  return sentFiles !== "" && !sentText && !files && !text && carriesFiles(candidate)
}
