import { getChat } from "../state.ts"
import { newChatEntry } from "./entries.ts"
import { createdAt } from "./memory.ts"
import { openSession } from "./switch.ts"

/** Begins a chat with the current agent. The gateway learns of it with its first prompt. */
export function newSession(): void {
  const key = newSessionKey()
  openSession(key, newChatEntry(key))
}

/** No chat had it before, so nothing that is still on its way to another one can reach it. */
export function newSessionKey(): string {
  const { currentSessionKey, sessions } = getChat()
  const agentKey = [currentSessionKey, ...sessions.map(({ key }) => key)].find(key =>
    key.startsWith("agent:"),
  )
  const agent = agentKey?.split(":", 2).join(":") ?? "agent:main"
  const now = Date.now()
  const key = `${agent}:session-${now}`
  createdAt.set(key, now)
  return key
}
