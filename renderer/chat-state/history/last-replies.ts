import { isInterSessionUserMessage } from "../../../common/user-turn-text.ts"

export interface StoredMessage {
  id?: unknown
  role?: unknown
  content?: unknown
  stopReason?: unknown
  stoppedBy?: unknown
  errorMessage?: unknown
}

/** By the question's id the last that the agent had to say to it. */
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

/** Whether more was to come when the gateway ended. What the user has stopped is not cut. */
export const isCutReply = (reply: StoredMessage | undefined): boolean =>
  !reply || reply.stopReason === "toolUse" || (reply.stopReason === "aborted" && reply.stoppedBy !== "user")
