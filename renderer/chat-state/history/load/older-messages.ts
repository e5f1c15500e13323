/*
 * Pages backwards through a chat by reading an ever longer tail of its transcript, not by an
 * offset. Each round raises the limit, merges the result and ends once more messages are shown or
 * none are left. After each wait it checks that the same chat and account are still open.
 */
import { errorMessage } from "../../../core/errors.ts"
import { getChat, setChat } from "../../chat-store.ts"
import { isSessionRemoved, operationNumbers } from "../../sessions/session-tracking.ts"
import { prependHistory } from "../merge/apply-history.ts"
import { historyPageSize } from "./load-rules.ts"
import { loadMemory } from "./load-state.ts"
import { localHistoryFallback } from "./read-stored-messages.ts"

const maxMessages = 1000

const { requestedCounts } = loadMemory

/** Loads older messages from the transcript on disk. */
export async function loadMoreHistory(): Promise<void> {
  const { currentSessionKey: key, loadingMoreHistory, hasMoreHistory, messages } = getChat()
  if (isSessionRemoved(key) || loadingMoreHistory || !hasMoreHistory || !messages.length) return
  const { lastAccountChange } = operationNumbers
  const isOpen = () =>
    getChat().currentSessionKey === key && operationNumbers.lastAccountChange === lastAccountChange
  setChat({ loadingMoreHistory: true, error: null })
  try {
    while (isOpen() && getChat().hasMoreHistory) {
      const shown = getChat().messages.length
      // Counting from the shown messages alone could ask for too few. With 300 shown after a
      // request for 400, the next limit is 600, not 500.
      const limit = Math.min(Math.max(shown, requestedCounts.get(key) ?? 0) + historyPageSize, maxMessages)
      const older = await localHistoryFallback(key, limit)
      if (!isOpen()) return
      requestedCounts.set(key, limit)
      await prependHistory(older)
      if (!isOpen()) return
      // A full response suggests older messages, but at 1000 paging ends regardless.
      setChat({ hasMoreHistory: older.length >= limit && limit < maxMessages })
      if (getChat().messages.length > shown) return
    }
  } catch (error) {
    console.error("Failed to load more history:", error)
    if (isOpen()) setChat({ error: errorMessage(error) })
  } finally {
    // If another chat is open by now, the field is about that one.
    if (isOpen()) setChat({ loadingMoreHistory: false })
  }
}
