import { getChat } from "../../state.ts"
import { toMillis } from "../../to-millis.ts"
import type { ChatMessage } from "../../types.ts"
import { isUserBoundary } from "../turns.ts"
import { matchesPendingUserMessage } from "./same-message.ts"

interface PendingMessage {
  message: ChatMessage
  sentAt: number
}

/** Messages that were sent from here, until the gateway's history has them. One that could not be sent stays. */
export const pendingUserMessages = new Map<string, PendingMessage[]>()

export function keepPendingMessage(sessionKey: string, pending: PendingMessage): void {
  pendingUserMessages.set(sessionKey, [...(pendingUserMessages.get(sessionKey) ?? []), pending])
}

/** Puts those that a loaded history doesn't have yet where they were sent: between two turns. */
export function reinsertPendingMessages(sessionKey: string, loaded: readonly ChatMessage[]): ChatMessage[] {
  const { admissions } = getChat()
  const pending = pendingUserMessages.get(sessionKey) ?? []
  const missing = pending.filter(
    ({ message, sentAt }) => !loaded.some(one => matchesPendingUserMessage(one, message, sentAt)),
  )
  // The gateway tells those that wait. The transcript on disk, which may come next, doesn't have them.
  const isWaiting = ({ message }: PendingMessage) =>
    ["accepted", "queued"].includes(admissions[message.id ?? ""]?.state ?? "")
  pendingUserMessages.set(
    sessionKey,
    pending.filter(one => missing.includes(one) || isWaiting(one)),
  )
  const messages = [...loaded]
  for (const { message, sentAt } of missing) {
    const next = messages.findIndex(
      one => isUserBoundary(one) && one.timestamp !== undefined && toMillis(one.timestamp) > sentAt,
    )
    messages.splice(next < 0 ? messages.length : next, 0, message)
  }
  return messages
}
