import { forgetAllSessions } from "./sessions/forget.ts"
import { forgetSessionLoads } from "./sessions/load-sessions.ts"
import { initialChatState, setChat } from "./state.ts"

/** Another account has other chats. What was asked for before counts no more. */
export function resetChatStateForAccountSwitch(): void {
  forgetAllSessions()
  forgetSessionLoads()
  setChat(initialChatState)
}
