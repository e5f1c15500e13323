import { useChatStore } from "../chat-state/store.ts"
import { useAgentsStore } from "../core/stores/agents.ts"

/** The agent of the open chat. Nothing before the agents are loaded. */
export function useCurrentAgent() {
  const agentId = useChatStore(chat => chat.currentAgentId)
  return useAgentsStore(({ agents }) => agents.find(({ id }) => id === agentId))
}

/** Without a name, an agent is called by its id. */
export function useCurrentAgentName(): string {
  const agentId = useChatStore(chat => chat.currentAgentId)
  return useCurrentAgent()?.name || agentId
}
