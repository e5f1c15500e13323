import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { extractImages } from "../../chat-state/message-text/extract-images.ts"
import { extractThinkingText } from "../../chat-state/message-text/message-content.ts"
import { hasToolCalls } from "../../chat-state/message-text/tool-calls.ts"
import type { ChatMessage, RunState, StreamingToolRecord } from "../../chat-state/types.ts"

/** The part of a reply that has arrived so far. */
export interface ReplyStream {
  message: ChatMessage | null
  tools: readonly StreamingToolRecord[]
  text: string
  hasText: boolean
  hasThinking: boolean
  hasCalls: boolean
  hasImages: boolean
  isToolRunning: boolean
  hasContent: boolean
}

export function readStream({
  streamingMessage,
  streamingTools: tools,
}: Pick<RunState, "streamingMessage" | "streamingTools">): ReplyStream {
  const message = typeof streamingMessage === "object" ? streamingMessage : null
  const text = message ? extractMessageText(message) : String(streamingMessage ?? "")
  const hasText = text.trim() !== ""
  const hasThinking = Boolean(message && extractThinkingText(message))
  const hasCalls = hasToolCalls(message)
  const hasImages = extractImages(message).length > 0
  return {
    message,
    tools,
    text,
    hasText,
    hasThinking,
    hasCalls,
    hasImages,
    isToolRunning: tools.some(({ status }) => status === "running"),
    hasContent: hasText || hasThinking || hasCalls || hasImages || tools.length > 0,
  }
}

/**
 * Seconds. When the growing reply of each session began, by session key. It stays the same if the user leaves the chat.
 */
const startTimes = new Map<string, number>()

/** Returns when the growing reply of the open chat began, in seconds, or 0 if no reply is being written. */
export function streamStart({
  currentSessionKey: key,
  sending,
  streamingMessage,
}: Pick<RunState, "sending" | "streamingMessage"> & { currentSessionKey: string }): number {
  if (!sending) {
    startTimes.delete(key)
    return 0
  }
  const start = startTimes.get(key) ?? streamingMessage?.timestamp ?? Date.now() / 1000
  startTimes.set(key, start)
  return start
}
