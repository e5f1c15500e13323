import { agentIdFromSessionKey } from "../../common/session-keys.ts"
import { useAgentsStore } from "../core/stores/agents.ts"
import { findSession } from "./sessions/entries.ts"
import { getChat } from "./state.ts"

/** The folder in which the agent works in a chat: that of the chat, else the agent's own. */
export function workspaceOf(sessionKey: string): string | undefined {
  const { agents } = useAgentsStore.getState()
  return (
    findSession(getChat().sessions, sessionKey)?.workspacePath ??
    agents.find(({ id }) => id === agentIdFromSessionKey(sessionKey))?.workspace
  )
}
