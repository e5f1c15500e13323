import { getChat, setChat } from "../chat-store.ts"
import { reloadHistory } from "../history/load-history.ts"
import { endTurn, withStreamedReply } from "./transitions.ts"
import { idleRunState, isBusy } from "./turn-fields.ts"

const finishedStatuses = ["done", "completed", "finished", "failed", "error", "aborted", "cancelled"]

/** Ends a turn whose end was missed, once the gateway lists its session as finished. */
export function endTurnOfIdleSession(): void {
  const chat = getChat()
  const { currentSessionKey, sessions, lastUserMessageAt } = chat
  const session = sessions.find(({ key }) => key === currentSessionKey)
  if (!session || !isBusy(chat)) return
  const { hasActiveRun, status = "", updatedAt } = session
  const isOlder = lastUserMessageAt !== null && updatedAt !== undefined && updatedAt < lastUserMessageAt
  if (isOlder || !(hasActiveRun === false || finishedStatuses.includes(status))) return
  setChat({ ...idleRunState, messages: withStreamedReply(chat) })
  // The end of the reply may have been missed too.
  if (chat.sending) reloadHistory()
}

/** Ends a turn whose reply is complete on the page, before the gateway reports the end. */
export function endStaleTurn(sessionKey: string): void {
  const chat = getChat()
  if (sessionKey === chat.currentSessionKey)
    setChat({ ...endTurn(chat, { ...chat, sessionKey }), runError: null })
}
