import { isInterSessionUserMessage } from "../../../common/user-turn-text.ts"

export interface StoredMessage {
  id?: unknown
  role?: unknown
  content?: unknown
  stopReason?: unknown
  stoppedBy?: unknown
  errorMessage?: unknown
}

/** Returns the agent's last message after each question, by the question's id. */
export function lastReplies(messages: readonly unknown[]): Map<string, StoredMessage | undefined> {
  const replies = new Map<string, StoredMessage | undefined>()
  let question: string | undefined
  for (const message of messages as readonly (StoredMessage | null)[]) {
    if (message?.role === "user" && !isInterSessionUserMessage(message)) {
      question = String(message.id)
      replies.set(question, undefined)
    } else if (message?.role === "assistant" && question) replies.set(question, message)
  }
  return replies
}

/** Whether a reply is missing, ends with a tool call, or was interrupted, except by the user. */
export const isInterruptedReply = (reply: StoredMessage | undefined): boolean =>
  !reply || reply.stopReason === "toolUse" || (reply.stopReason === "aborted" && reply.stoppedBy !== "user")
