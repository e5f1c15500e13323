import { agentIdFromSessionKey, agentSessionKey, isAgentSessionKey } from "../../../common/session-keys.ts"
import { getChat } from "../chat-store.ts"
import { newChatEntry } from "./chat-list-entries.ts"
import { createdAt } from "./session-tracking.ts"
import { showSession } from "./switch-session.ts"

/** Opens a new chat with the current agent. The gateway gets to know it with the first prompt. */
export function newSession(): void {
  const key = newSessionKey()
  showSession(key, newChatEntry(key))
}

function currentAgent(): string {
  const { currentSessionKey, sessions } = getChat()
  const keys = [currentSessionKey, ...sessions.map(({ key }) => key)]
  return agentIdFromSessionKey(keys.find(isAgentSessionKey) ?? "")
}

/** Returns a key that no chat had before, so that late responses for other chats can't reach the new one. */
export function newSessionKey(agentId = currentAgent()): string {
  const now = Date.now()
  const key = agentSessionKey(agentId, `session-${now}`)
  createdAt.set(key, now)
  return key
}
