import { agentIdFromSessionKey } from "../../common/session-keys.ts"
import { useAgentsStore } from "../core/stores/agents.ts"
import { getChat } from "./chat-store.ts"
import { findSession } from "./sessions/chat-list-entries.ts"

/** Returns the folder in which the agent works: the chat's or, failing that, the agent's own. */
export function workspaceOf(sessionKey: string): string | undefined {
  const { agents } = useAgentsStore.getState()
  return (
    findSession(getChat().sessions, sessionKey)?.workspacePath ??
    agents.find(({ id }) => id === agentIdFromSessionKey(sessionKey))?.workspace
  )
}
