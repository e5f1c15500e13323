import { useChatStore } from "../chat-state/use-chat-store.ts"
import { useAgentsStore } from "../core/stores/agents.ts"

/** Returns the agent of the open chat, or undefined until the agents are loaded. */
export function useCurrentAgent() {
  const agentId = useChatStore(chat => chat.currentAgentId)
  return useAgentsStore(({ agents }) => agents.find(({ id }) => id === agentId))
}

/** Returns the name of the open chat's agent, or its id if it has no name. */
export function useCurrentAgentName(): string {
  const agentId = useChatStore(chat => chat.currentAgentId)
  return useCurrentAgent()?.name || agentId
}
