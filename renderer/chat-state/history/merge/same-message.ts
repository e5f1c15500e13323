import { contentBlocksText } from "../../message-text/content.ts"
import { cleanUserMessageText } from "../../message-text/user-text.ts"
import { toMillis } from "../../to-millis.ts"
import type { ChatMessage } from "../../types.ts"

/** Tells a question that was sent from here in the history, where its text can have changed on the way. */

/** How far the clocks of the two may be apart. */
const userMessageMatchWindowMs = 120_000

/** What stands for a message without words, here and at the gateway. */
const withoutWords = /^(?:\(file attached\)|Process the attached file\(s\)\.)$/i

const plainText = ({ content }: ChatMessage): string =>
  cleanUserMessageText(contentBlocksText(content)).replace(/\s+/g, " ").trim().replace(withoutWords, "")

const filesOf = ({ _attachedFiles = [] }: ChatMessage): string =>
  _attachedFiles
    .map(({ filePath, fileName, mimeType, fileSize }) => filePath ?? `${fileName}|${mimeType}|${fileSize}`)
    .sort()
    .join("::")

export const isSameUserText = (one: ChatMessage, other: ChatMessage): boolean =>
  plainText(one) === plainText(other)

/** The same words with the same files. */
export const isSameQuestion = (one: ChatMessage, other: ChatMessage): boolean =>
  isSameUserText(one, other) && filesOf(one) === filesOf(other)

const carriesFiles = ({ content }: ChatMessage) =>
  /\[media attached:|\[\s*Image\s*\]/i.test(contentBlocksText(content))

/** Whether the history has a message that was sent from here. Only one without an id is known by what it says. */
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
