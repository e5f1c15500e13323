import { isActive } from "../../runs/admissions.ts"
import { getChat, setChat } from "../../state.ts"
import { toMillis } from "../../to-millis.ts"
import {
  changeKeptMessage,
  forgetMessage,
  type KeptMessage,
  keptMessagesOf,
  sentAt,
} from "../../turn/send/message-outbox.ts"
import type { ChatMessage } from "../../types.ts"
import { isCutReply, lastReplies } from "../last-replies.ts"
import { isWordlessFailure } from "../turn-predicates.ts"
import { isUserBoundary } from "../turns.ts"
import { matchesPendingUserMessage } from "./same-message.ts"

const findIn = (loaded: readonly ChatMessage[], { message }: KeptMessage) =>
  loaded.find(one => matchesPendingUserMessage(one, message, sentAt(message)))

/** Lets go of the messages that are answered, as far as the latest history tells. */
export function settlePendingMessages(sessionKey: string, loaded: readonly ChatMessage[]): void {
  const kept = keptMessagesOf(sessionKey)
  if (!kept.length) return
  const replies = lastReplies(loaded)
  for (const one of kept) {
    const { id } = one.message
    const stored = findIn(loaded, one)
    // So much was done since that the history begins after it.
    const isOlder = one.isStored && toMillis(loaded[0]?.timestamp ?? 0) > sentAt(one.message)
    if (stored && isTurnedAway(stored, loaded))
      changeKeptMessage(id, { isStored: true, isRefused: true, error: "chat:acp.promptFailed" })
    else if (stored ? hasEnded(id) || !isCutReply(replies.get(String(stored.id))) : isOlder) forgetMessage(id)
    else if (stored && !one.isStored) changeKeptMessage(id, { isStored: true })
    // It has failed before the gateway could write it down.
    else if (!stored && !one.isRefused && hasEnded(id) && getChat().admissions[id]?.state === "failed")
      changeKeptMessage(id, { isRefused: true, error: reasonOf(id) })
  }
}

/** Once the key is right, nobody has to write the chat's last message again. */
function isTurnedAway(message: ChatMessage, loaded: readonly ChatMessage[]): boolean {
  const [reply, ...more] = loaded.slice(loaded.indexOf(message) + 1)
  return reply !== undefined && !more.length && isWordlessFailure(reply)
}

/** Answered, failed or stopped, and not cut off. */
function hasEnded(id: string): boolean {
  const admission = getChat().admissions[id]
  return admission !== undefined && !isActive(admission) && admission.reason !== "gateway_interrupted"
}

function reasonOf(id: string): string | undefined {
  const end = getChat().runtimeRuns[id]?.events.findLast(({ type }) => type === "run.ended")
  return end?.type === "run.ended" ? end.error : undefined
}

/** Puts those that a loaded history doesn't have yet where they were sent: between two turns. */
export function reinsertPendingMessages(sessionKey: string, loaded: readonly ChatMessage[]): ChatMessage[] {
  const messages = [...loaded]
  for (const { message } of keptMessagesOf(sessionKey).filter(one => !findIn(loaded, one))) {
    const next = messages.findIndex(
      one => isUserBoundary(one) && one.timestamp !== undefined && toMillis(one.timestamp) > sentAt(message),
    )
    messages.splice(next < 0 ? messages.length : next, 0, message)
  }
  return messages
}

/** For a chat without a history, or whose history nobody can tell now. */
export function showPendingMessages(sessionKey: string): void {
  const { currentSessionKey, messages: shown } = getChat()
  if (sessionKey !== currentSessionKey) return
  const messages = reinsertPendingMessages(sessionKey, shown)
  if (messages.length > shown.length) setChat({ messages })
}
