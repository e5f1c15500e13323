import { getChat } from "../state.ts"
import { newChatEntry } from "./entries.ts"
import { createdAt } from "./memory.ts"
import { openSession } from "./switch.ts"

/** Begins a chat with the current agent. The gateway learns of it with its first prompt. */
export function newSession(): void {
  const { currentSessionKey, sessions } = getChat()
  const agentKey = [currentSessionKey, ...sessions.map(({ key }) => key)].find(key =>
    key.startsWith("agent:"),
  )
  const agent = agentKey?.split(":", 2).join(":") ?? "agent:main"
  const now = Date.now()
  const key = `${agent}:session-${now}`
  createdAt.set(key, now)
  openSession(key, newChatEntry(key))
}
