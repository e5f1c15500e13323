import { agentIdFromSessionKey, agentSessionKey, isAgentSessionKey } from "../../../common/session-keys.ts"
import { getChat } from "../state.ts"
import { newChatEntry } from "./entries.ts"
import { createdAt } from "./session-tracking.ts"
import { openSession } from "./switch.ts"

/** Begins a chat with the current agent. The gateway learns of it with its first prompt. */
export function newSession(): void {
  const key = newSessionKey()
  openSession(key, newChatEntry(key))
}

function currentAgent(): string {
  const { currentSessionKey, sessions } = getChat()
  const keys = [currentSessionKey, ...sessions.map(({ key }) => key)]
  return agentIdFromSessionKey(keys.find(isAgentSessionKey) ?? "")
}

/** No chat had it before, so nothing that is still on its way to another one can reach it. */
export function newSessionKey(agentId = currentAgent()): string {
  const now = Date.now()
  const key = agentSessionKey(agentId, `session-${now}`)
  createdAt.set(key, now)
  return key
}
