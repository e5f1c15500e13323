import { endOfTurn } from "../../turn/turn-messages.ts"
import type { ChatMessage } from "../../types.ts"
import {
  hasVisibleContent,
  isErrorStopMessage,
  isFailedTurnMessage,
  isHiddenChatMessage,
  isToolOnlyMessage,
  isToolUseMessage,
} from "../turn-predicates.ts"
import { isFrozen, isUserBoundary } from "../turns.ts"

const isVisibleReply = (message: ChatMessage): boolean =>
  message.role === "assistant" &&
  !message.id?.startsWith("generated-result-") &&
  message.isError !== true &&
  ![isErrorStopMessage, isFailedTurnMessage, isToolUseMessage, isToolOnlyMessage, isHiddenChatMessage].some(
    test => test(message),
  ) &&
  (hasVisibleContent(message) || Boolean(message._attachedFiles?.length))

/** Keeps a shown reply until the history has one in the same turn. */
export function withUnsavedReplies(loaded: ChatMessage[], shown: readonly ChatMessage[]): ChatMessage[] {
  const ids = new Set(loaded.flatMap(({ id }) => id ?? []))
  const messages = [...loaded]
  for (const reply of shown) {
    if (isFrozen(reply) || !reply.id || ids.has(reply.id) || !isVisibleReply(reply)) continue
    const prompt = messages.findIndex(message => message.id === reply._runId && isUserBoundary(message))
    if (prompt < 0) continue
    const end = endOfTurn(messages, prompt + 1)
    if (!messages.slice(prompt, end).some(isVisibleReply)) messages.splice(end, 0, reply)
  }
  return messages
}
