/** Finds out which of a turn's messages is its final reply. */

import { contentText } from "../../common/user-turn-text.ts"
import { extractMessageText } from "./message-text/display-text.ts"
import { extractImages } from "./message-text/extract-images.ts"
import { contentBlocks } from "./message-text/message-content.ts"
import { isImageGenerationFiller, isSilentReplyText } from "./message-text/silent-replies.ts"
import { extractToolCalls } from "./message-text/tool-calls.ts"
import { normalizeRole } from "./message-text/visibility.ts"
import type { ChatMessage } from "./types.ts"

type Messages = readonly ChatMessage[]

export const isAssistant = ({ role }: ChatMessage) => normalizeRole(role) === "assistant"

export const hasImageContent = (message: ChatMessage): boolean =>
  (message._attachedFiles ?? []).some(({ mimeType }) => mimeType?.startsWith("image/")) ||
  extractImages(message).length > 0

function saysSomething(message: ChatMessage): boolean {
  const text = extractMessageText(message).trim()
  return text !== "" && !isSilentReplyText(text) && !isImageGenerationFiller(text)
}

/** Returns -1 while the reply is streaming in, and if there is none. */
export function finalReplyIndex(messages: Messages, streaming: unknown): number {
  if (streaming) return -1
  return messages.findLastIndex(
    message => isAssistant(message) && (hasImageContent(message) || saysSomething(message)),
  )
}

export function hasFinalReplyAfterTools(messages: Messages): boolean {
  const lastCall = messages.findLastIndex(
    message => isAssistant(message) && extractToolCalls(message).length > 0,
  )
  const callsTool = ({ content }: ChatMessage) =>
    contentBlocks(content).some(({ type }) => type === "tool_use" || type === "toolCall")
  return messages
    .slice(lastCall + 1)
    .some(
      message =>
        isAssistant(message) && (hasImageContent(message) || (saysSomething(message) && !callsTool(message))),
    )
}

/** Returns where the transcript of a delegated task is, if the message reports its end. */
export function parseInternalTaskCompletion(
  message: ChatMessage,
): { sessionKey: string; sessionId: string; agentId: string } | undefined {
  const { content } = message
  const text = contentText(content)
  if (!text.includes("[Internal task completion event]")) return undefined
  const field = (name: string) => new RegExp(`${name}:[^\\S\\n]*(.*)`).exec(text)?.[1]?.trim()
  const [sessionKey, sessionId] = [field("session_key"), field("session_id")]
  const [kind, agentId] = sessionKey?.split(":") ?? []
  return sessionKey && sessionId && kind === "agent" && agentId
    ? { sessionKey, sessionId, agentId }
    : undefined
}
