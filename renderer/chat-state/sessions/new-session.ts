import { getChat } from "../state.ts"
import { newChatEntry } from "./entries.ts"
import { createdAt } from "./memory.ts"
import { openSession } from "./switch.ts"

/** Begins a chat with the current agent. The gateway learns of it with its first prompt. */
export function newSession(): void {
  const key = newSessionKey()
  openSession(key, newChatEntry(key))
}

function currentAgent(): string {
  const { currentSessionKey, sessions } = getChat()
  const keys = [currentSessionKey, ...sessions.map(({ key }) => key)]
  const agentKey = keys.find(key => key.startsWith("agent:"))
  return agentKey?.split(":", 2).join(":") ?? "agent:main"
}

/** No chat had it before, so nothing that is still on its way to another one can reach it. */
export function newSessionKey(agent = currentAgent()): string {
  const now = Date.now()
  const key = `${agent}:session-${now}`
  createdAt.set(key, now)
  return key
}
