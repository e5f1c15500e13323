import { isHeartbeatPollText, isInternalNoticeText } from "./internal-texts.ts"
import { blockTexts, messageFields, messageRawText } from "./message-content.ts"
import { isImageGenerationFiller, isSilentReplyText } from "./silent-replies.ts"
import { hasToolCalls } from "./tool-calls.ts"

export const normalizeRole = (role: unknown): string =>
  typeof role === "string" ? role.trim().toLowerCase() : ""

export const isToolResultRole = (role: unknown): boolean =>
  ["toolresult", "tool_result"].includes(normalizeRole(role))

/** Whether a message is internal, and not part of the conversation. */
export function isHiddenMessage(message: unknown): boolean {
  const { role, content } = messageFields(message)
  if (role === "system") return true
  if (role !== "assistant" && role !== "user") return false
  const text = messageRawText(message)
  if (isInternalNoticeText(text)) return true
  if (role === "user") return isHeartbeatPollText(text)
  const onlyThinks = !text.trim() && blockTexts(content, "thinking").length > 0
  return isSilentReplyText(text) || isImageGenerationFiller(text) || onlyThinks
}

/**
 * Whether a stored message is hidden. Tool results, which are stored as messages of their own, always are. Replies with
 * tool calls never are.
 */
export function isHiddenHistoryMessage(message: unknown): boolean {
  const { role } = messageFields(message)
  if (isToolResultRole(role)) return true
  return !(role === "assistant" && hasToolCalls(message)) && isHiddenMessage(message)
}
