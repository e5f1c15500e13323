import { initialChatState, setChat } from "./chat-store.ts"
import { resetSessionTracking } from "./sessions/delete-session-data.ts"
import { resetListRequests } from "./sessions/load-sessions.ts"

/** Resets the chats, since another account has other ones. Responses to earlier requests are ignored from then on. */
export function resetChatStateForAccountSwitch(): void {
  resetSessionTracking()
  resetListRequests()
  setChat(initialChatState)
}
