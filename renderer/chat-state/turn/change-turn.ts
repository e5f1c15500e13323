import { getChat, setChat } from "../chat-store.ts"
import { snapshots } from "../history/snapshots.ts"
import type { ChatState } from "../types.ts"
import { backgroundTurns } from "./background-turns.ts"
import type { SessionTurn } from "./transitions.ts"
import { initialTurn, runStateOf } from "./turn-fields.ts"

/**
 * Changes the turn of a session: in the store if it is open, otherwise in the background's data. `others` are fields
 * that belong to no single session, and are written in the same update.
 */
export function changeTurn(
  sessionKey: string,
  change: (turn: SessionTurn) => Partial<SessionTurn>,
  others: Partial<ChatState> = {},
): void {
  const chat = getChat()
  const isShown = sessionKey === chat.currentSessionKey
  const changed = isShown ? { ...others, ...change(chat) } : others
  // Most pieces of a reply change nothing here, and an update would notify the whole page.
  if (Object.keys(changed).length > 0) setChat(changed)
  if (!isShown) changeBackgroundTurn(sessionKey, change)
}

function changeBackgroundTurn(sessionKey: string, change: (turn: SessionTurn) => Partial<SessionTurn>): void {
  const kept = backgroundTurns.get(sessionKey)
  if (!kept) return
  const snapshot = snapshots.get(sessionKey) ?? { messages: [], thinkingLevel: null }
  const turn = { ...initialTurn, ...kept, messages: snapshot.messages }
  const changed = { ...turn, ...change(turn) }
  const { error } = changed
  backgroundTurns.set(sessionKey, { ...runStateOf(changed), ...(error && { error }) })
  if (changed.messages !== turn.messages) {
    snapshots.set(sessionKey, { ...snapshot, messages: changed.messages })
  }
}
