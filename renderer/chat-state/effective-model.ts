import { agentIdFromSessionKey } from "../../common/session-keys.ts"
import { useAgentsStore } from "../core/stores/agents.ts"
import { findModelChoice, modelChoicesForRuntime, pickDefaultModelRef } from "../core/stores/model-choices.ts"
import { useProvidersStore } from "../core/stores/providers.ts"
import { getChat } from "./chat-store.ts"
import { findSession } from "./sessions/chat-list-entries.ts"

/** Returns the model that answers in a session: the session's own or, failing that, its agent's. */
export function getEffectiveModelRefForSession(key: string): string | null {
  const { accounts, statuses, defaultAccountId } = useProvidersStore.getState()
  const choices = modelChoicesForRuntime(accounts, statuses, defaultAccountId)
  const own = findSession(getChat().sessions, key)?.model
  if (own) return findModelChoice(choices, own)?.modelRef ?? own
  const { agents, defaultModelRef } = useAgentsStore.getState()
  const agent = agents.find(({ id }) => id === agentIdFromSessionKey(key))
  return pickDefaultModelRef(agent, choices, defaultModelRef)
}
