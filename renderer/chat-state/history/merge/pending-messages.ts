import { getChat, setChat } from "../../chat-store.ts"
import { isUnfinished } from "../../runs/admissions.ts"
import { toMillis } from "../../to-millis.ts"
import {
  changeOutboxMessage,
  type OutboxMessage,
  outboxMessagesOf,
  removeFromOutbox,
  sentAt,
} from "../../turn/send/message-outbox.ts"
import type { ChatMessage } from "../../types.ts"
import { isReplyIncomplete, lastReplies } from "../last-replies.ts"
import { isFailureWithoutText } from "../turn-predicates.ts"
import { isUserBoundary } from "../turns.ts"
import { matchesPendingUserMessage } from "./same-message.ts"

const findIn = (loaded: readonly ChatMessage[], { message }: OutboxMessage) =>
  loaded.find(one => matchesPendingUserMessage(one, message, sentAt(message)))

/**
 * Updates the outbox according to a loaded history: removes the messages that were answered or stopped, and marks those
 * that have failed.
 */
export function updateOutboxByHistory(sessionKey: string, loaded: readonly ChatMessage[]): void {
  const kept = outboxMessagesOf(sessionKey)
  if (!kept.length) return
  const replies = lastReplies(loaded)
  for (const one of kept) {
    const { id } = one.message
    const stored = findIn(loaded, one)
    // The chat has grown so much that the loaded messages start after this one.
    const isOlder = one.isStored && toMillis(loaded[0]?.timestamp ?? 0) > sentAt(one.message)
    if (stored && isRejected(stored, loaded))
      changeOutboxMessage(id, { isStored: true, isRefused: true, error: "chat:acp.promptFailed" })
    else if (stored ? hasEnded(id) || !isReplyIncomplete(replies.get(String(stored.id))) : isOlder)
      removeFromOutbox(id)
    else if (stored && !one.isStored) changeOutboxMessage(id, { isStored: true })
    // The run failed before the gateway could store the message.
    else if (!stored && !one.isRefused && hasEnded(id) && getChat().admissions[id]?.state === "failed")
      changeOutboxMessage(id, { isRefused: true, error: reasonOf(id) })
  }
}

/**
 * Whether the provider rejected a message, and nothing followed. The user can send it again, for example with the right
 * API key.
 */
function isRejected(message: ChatMessage, loaded: readonly ChatMessage[]): boolean {
  const [reply, ...more] = loaded.slice(loaded.indexOf(message) + 1)
  return reply !== undefined && !more.length && isFailureWithoutText(reply)
}

/** Whether a message's run has ended. An interruption by the gateway's end doesn't count. */
function hasEnded(id: string): boolean {
  const admission = getChat().admissions[id]
  return admission !== undefined && !isUnfinished(admission) && admission.reason !== "gateway_interrupted"
}

function reasonOf(id: string): string | undefined {
  const end = getChat().runtimeRuns[id]?.events.findLast(({ type }) => type === "run.ended")
  return end?.type === "run.ended" ? end.error : undefined
}

/** Inserts the outbox's messages that a loaded history lacks, each between two turns, by the time when it was sent. */
export function reinsertPendingMessages(sessionKey: string, loaded: readonly ChatMessage[]): ChatMessage[] {
  const messages = [...loaded]
  for (const { message } of outboxMessagesOf(sessionKey).filter(one => !findIn(loaded, one))) {
    const next = messages.findIndex(
      one => isUserBoundary(one) && one.timestamp !== undefined && toMillis(one.timestamp) > sentAt(message),
    )
    messages.splice(next < 0 ? messages.length : next, 0, message)
  }
  return messages
}

/** Shows the outbox's messages, even if the chat has no history or it can't be loaded. */
export function showPendingMessages(sessionKey: string): void {
  const { currentSessionKey, messages: shown } = getChat()
  if (sessionKey !== currentSessionKey) return
  const messages = reinsertPendingMessages(sessionKey, shown)
  if (messages.length > shown.length) setChat({ messages })
}
