import { snapshots } from "../history/snapshots.ts"
import { getChat, setChat } from "../state.ts"
import type { ChatState } from "../types.ts"
import { backgroundRuns } from "./background.ts"
import { initialTurn, runStateOf } from "./slice.ts"
import type { SessionTurn } from "./transitions.ts"

/**
 * Changes the turn of a session: in the fields when it is shown, else in what is kept of it. `others` are fields that
 * belong to no session, written at the same time.
 */
export function changeTurn(
  sessionKey: string,
  change: (turn: SessionTurn) => Partial<SessionTurn>,
  others: Partial<ChatState> = {},
): void {
  const chat = getChat()
  if (sessionKey === chat.currentSessionKey) {
    setChat({ ...others, ...change(chat) })
    return
  }
  if (Object.keys(others).length > 0) setChat(others)
  changeBackgroundTurn(sessionKey, change)
}

function changeBackgroundTurn(sessionKey: string, change: (turn: SessionTurn) => Partial<SessionTurn>): void {
  const kept = backgroundRuns.get(sessionKey)
  if (!kept) return
  const snapshot = snapshots.get(sessionKey) ?? { messages: [], thinkingLevel: null }
  const turn = { ...initialTurn, ...kept, messages: snapshot.messages }
  const changed = { ...turn, ...change(turn) }
  const { error } = changed
  backgroundRuns.set(sessionKey, { ...runStateOf(changed), ...(error && { error }) })
  if (changed.messages !== turn.messages) {
    snapshots.set(sessionKey, { ...snapshot, messages: changed.messages })
  }
}
