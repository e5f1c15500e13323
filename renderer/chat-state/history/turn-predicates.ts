/** What a message says about its turn. */

import { contentBlocks, contentBlocksText, messageFields } from "../message-text/message-content.ts"
import { hasToolCalls } from "../message-text/tool-calls.ts"
import { isHiddenMessage, isToolResultRole } from "../message-text/visibility.ts"
import type { ChatMessage } from "../types.ts"

const firstText = (...values: unknown[]): string | null =>
  values.flatMap(value => (typeof value === "string" ? value.trim() || [] : []))[0] ?? null

export const stopReasonOf = (message: ChatMessage): string | null =>
  firstText(message.stopReason, message.stop_reason)?.toLowerCase() ?? null

export const errorMessageOf = (message: ChatMessage): string | null =>
  firstText(message.errorMessage, message.error_message)

export const isErrorStopMessage = (message: ChatMessage): boolean =>
  message.role === "assistant" && stopReasonOf(message) === "error"

export const isFailedTurnMessage = ({ role, content }: ChatMessage): boolean =>
  role === "assistant" && /\[assistant turn failed/i.test(contentBlocksText(content))

export const isToolUseMessage = (message: ChatMessage): boolean =>
  ["tool_use", "tooluse"].includes(stopReasonOf(message) ?? "") || hasToolCalls(message)

const toolBlocks = ["tool_use", "tool_result", "toolCall", "toolResult"]

const hasText = ({ content }: ChatMessage): boolean => contentBlocksText(content).trim() !== ""
const hasImageBlock = ({ content }: ChatMessage): boolean =>
  contentBlocks(content).some(({ type }) => type === "image")

/** Whether a message is a tool result, or has tool calls without a text or image. */
export function isToolOnlyMessage(message: ChatMessage): boolean {
  if (isToolResultRole(message.role)) return true
  const hasTools =
    hasToolCalls(message) || contentBlocks(message.content).some(({ type }) => toolBlocks.includes(type))
  return hasTools && !hasText(message) && !hasImageBlock(message)
}

const hasImage = (message: ChatMessage): boolean =>
  hasImageBlock(message) ||
  (message._attachedFiles ?? []).some(({ mimeType }) => mimeType?.startsWith("image/"))

export const hasVisibleContent = (message: ChatMessage): boolean =>
  hasText(message) || hasImage(message) || firstText(message.text) !== null

/** Whether the provider returned an error instead of a reply, for example because of a wrong API key. */
export const isFailureWithoutText = (message: ChatMessage): boolean =>
  isErrorStopMessage(message) && !hasVisibleContent(message)

/** Whether a message is a reply without tool calls. With it, the agent has finished. */
export const isPlainReply = (message: ChatMessage): boolean =>
  message.role === "assistant" && !isToolUseMessage(message) && hasVisibleContent(message)

/** Whether the gateway added this message to deliver a reply's images and videos. */
export const isAddedMedia = ({ role, model, idempotencyKey }: ChatMessage): boolean =>
  role === "assistant" &&
  model === "gateway-injected" &&
  String(idempotencyKey ?? "").endsWith(":assistant-media")

/** Whether the page hides a message: an internal one, or one that was added for media and has no image. */
export const isHiddenChatMessage = (message: ChatMessage): boolean =>
  isHiddenMessage(message) ||
  (isAddedMedia(message) && !contentBlocks(message.content).some(({ type, url }) => type === "image" && url))

export const hasAssistantProgress = (messages: readonly ChatMessage[]): boolean =>
  messages.some(
    message =>
      message.role === "assistant" &&
      [isErrorStopMessage, isToolUseMessage, isToolOnlyMessage, hasVisibleContent].some(test =>
        test(message),
      ),
  )

/** Whether a tool was called, and the agent hasn't replied since. */
export function hasPendingToolStep(messages: readonly ChatMessage[]): boolean {
  const replies = messages.filter(({ role }) => role === "assistant")
  const lastStep = replies.findLastIndex(message => isToolUseMessage(message) || isToolOnlyMessage(message))
  return (
    lastStep >= 0 &&
    !replies.slice(lastStep + 1).some(message => hasVisibleContent(message) || !isToolOnlyMessage(message))
  )
}

/** Whether the error is a broken connection, after which the gateway retries automatically. */
export const isTransientRunError = (text: unknown): boolean =>
  /\b(?:terminated|aborted)\b|econnreset|connection reset/i.test(String(text ?? ""))

/** Returns why the turn failed, if its last message says so. */
export function failureOf(message: ChatMessage | undefined): string | null {
  if (!message || !(isErrorStopMessage(message) || isFailedTurnMessage(message))) return null
  const { content } = messageFields(message)
  return errorMessageOf(message) ?? (isFailedTurnMessage(message) ? contentBlocksText(content) : null)
}
