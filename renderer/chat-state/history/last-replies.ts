import { isInterSessionUserMessage } from "../../../common/user-turn-text.ts"

/** A message of the gateway's transcript. None of its fields is validated. */
export interface StoredMessage {
  id?: unknown
  role?: unknown
  content?: unknown
  stopReason?: unknown
  stoppedBy?: unknown
  errorMessage?: unknown
}

/** Returns the agent's last message after each prompt, by the prompt's id. */
export function lastReplies(messages: readonly unknown[]): Map<string, StoredMessage | undefined> {
  const replies = new Map<string, StoredMessage | undefined>()
  let prompt: string | undefined
  for (const message of messages as readonly (StoredMessage | null)[]) {
    if (message?.role === "user" && !isInterSessionUserMessage(message)) {
      prompt = String(message.id)
      replies.set(prompt, undefined)
    } else if (message?.role === "assistant" && prompt) replies.set(prompt, message)
  }
  return replies
}

/** Whether a reply is missing, ends with a tool call, or was interrupted, except by the user. */
export const isReplyIncomplete = (reply: StoredMessage | undefined): boolean =>
  !reply || reply.stopReason === "toolUse" || (reply.stopReason === "aborted" && reply.stoppedBy !== "user")
