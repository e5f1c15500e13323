import { ownsMessages } from "../history/load-history.ts"
import { unansweredElsewhere } from "../session-hooks.ts"
import { unansweredMessages } from "../turn/send/message-outbox.ts"
import type { ChatSessionSummary } from "../types.ts"

/**
 * Returns the chats with unanswered messages, titled with the oldest one. The gateway may not know some of them, if the
 * application ended too early. Legacy's messages are in its outbox, those of the ACP chat page in `sessionHooks`.
 */
export async function unansweredChats(): Promise<ChatSessionSummary[]> {
  const messages = await (ownsMessages() ? unansweredMessages() : unansweredElsewhere())
  const first = new Map(messages.toReversed().map(message => [message.sessionKey, message]))
  return [...first.values()].map(({ sessionKey, text, sentAt, workspacePath }) => ({
    key: sessionKey,
    derivedTitle: text,
    updatedAt: sentAt,
    ...(workspacePath && { workspacePath }),
  }))
}
