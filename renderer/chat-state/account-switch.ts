import { forgetAllSessions } from "./sessions/forget.ts"
import { forgetSessionLoads } from "./sessions/load-sessions.ts"
import { initialChatState, setChat } from "./state.ts"

/** Resets the chats, since another account has other ones. Responses to earlier requests are ignored from then on. */
export function resetChatStateForAccountSwitch(): void {
  forgetAllSessions()
  forgetSessionLoads()
  setChat(initialChatState)
}
