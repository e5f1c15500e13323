/*
 * Decides whether a reply in progress has anything to show: streamed text, a tool, or a message
 * with content of its own.
 */
import { blockTexts, contentBlocks } from "../message-text/content.ts"
import { hasToolCalls } from "../message-text/tool-calls.ts"
import type { ChatMessage, RunState } from "../types.ts"

type Streaming = Pick<RunState, "streamingMessage" | "streamingText" | "streamingTools">

/** Whether the reply in progress has something to show yet. */
export function hasStreamingContent({ streamingMessage, streamingText, streamingTools }: Streaming): boolean {
  return streamingText.trim() !== "" || streamingTools.length > 0 || hasContent(streamingMessage)
}

function hasContent(message: ChatMessage | null): boolean {
  if (!message) return false
  const { content, text } = message
  // Text can be a string in `content`, a block or `text`. Whitespace alone doesn't count: "\n"
  // gives false unless there is thinking, an image or a tool call.
  const texts = [typeof content === "string" ? content : "", text ?? "", ...blockTexts(content, "text")]
  return (
    texts.some(one => one.trim() !== "") ||
    blockTexts(content, "thinking").length > 0 ||
    contentBlocks(content).some(({ type }) => type === "image") ||
    hasToolCalls(message)
  )
}
