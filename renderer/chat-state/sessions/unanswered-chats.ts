import { ownsMessages } from "../history/load-history.ts"
import { unansweredElsewhere } from "../session-hooks.ts"
import { unansweredMessages } from "../turn/send/message-outbox.ts"
import type { ChatSessionSummary } from "../types.ts"

/**
 * Returns the chats with unanswered messages. The gateway may not know some of them, if the application ended too
 * early.
 */
export async function unansweredChats(): Promise<ChatSessionSummary[]> {
  const texts = await (ownsMessages() ? unansweredMessages() : unansweredElsewhere())
  const first = new Map(texts.toReversed().map(text => [text.sessionKey, text]))
  return [...first.values()].map(({ sessionKey, text, sentAt, workspacePath }) => ({
    key: sessionKey,
    derivedTitle: text,
    updatedAt: sentAt,
    ...(workspacePath && { workspacePath }),
  }))
}
