import { create } from "zustand"
import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { useChatStore } from "../../../chat-state/use-chat-store.ts"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { requireSuccess } from "../../../core/stores/require-success.ts"
import { findSkill } from "./tokens.ts"

interface ComposerSkills {
  /** The skills that the current agent can use. */
  skills: readonly QuickAccessSkill[]
  isLoading: boolean
  error: string | null
}

const emptyList: ComposerSkills = { skills: [], isLoading: false, error: null }

export const useComposerSkills = create<ComposerSkills>()(() => emptyList)

const currentAgent = () => {
  const { currentAgentId } = useChatStore.getState()
  return useAgentsStore.getState().agents.find(({ id }) => id === currentAgentId)
}

export async function loadSkills(): Promise<readonly QuickAccessSkill[]> {
  const agent = currentAgent()
  if (!agent) return []
  const { workspace, agentDir } = agent
  useComposerSkills.setState({ isLoading: true, error: null })
  let list = emptyList
  try {
    const response = await hostApi.skills.quickAccess({ workspace, agentDir })
    list = { ...emptyList, skills: requireSuccess(response, "Failed to load skills").skills ?? [] }
  } catch (error) {
    list = { ...emptyList, error: errorMessage(error) }
  }
  // The user may have changed to another agent meanwhile, which has other skills.
  if (currentAgent()?.id === agent.id) useComposerSkills.setState(list)
  return list.skills
}

/** Returns the skills that the current agent can use. Loads the list if it is empty. */
export async function getSkills(): Promise<readonly QuickAccessSkill[]> {
  const { skills } = useComposerSkills.getState()
  return skills.length ? skills : loadSkills()
}

/** Returns the skill for each name. If one is missing, the list is loaded again, since the skill may be new. */
export async function findSkills(names: readonly string[]): Promise<(QuickAccessSkill | undefined)[]> {
  const find = (skills: readonly QuickAccessSkill[]) => names.map(name => findSkill(skills, name))
  const found = find(useComposerSkills.getState().skills)
  return found.every(Boolean) ? found : find(await loadSkills())
}

export const clearComposerSkills = () => useComposerSkills.setState(emptyList)

useChatStore.subscribe(({ currentAgentId }, { currentAgentId: before }) => {
  if (currentAgentId !== before) clearComposerSkills()
})
