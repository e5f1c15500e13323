import { extractThinkingText } from "../../chat-state/message-text/content.ts"
import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { extractImages } from "../../chat-state/message-text/images.ts"
import { hasToolCalls } from "../../chat-state/message-text/tool-calls.ts"
import type { ChatMessage, RunState, StreamingToolRecord } from "../../chat-state/types.ts"

/** What of a reply has come so far. */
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
