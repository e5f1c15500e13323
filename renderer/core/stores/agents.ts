import { create } from "zustand"
import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { hostApi } from "../host/host-api.ts"

interface AgentsStore extends AgentsSnapshot {
  loading: boolean
  error: string | null
  fetchAgents: () => Promise<void>
  createAgent: (name: string, options?: { inheritWorkspace?: boolean }) => Promise<void>
  updateAgent: (id: string, name: string) => Promise<void>
  /** Null resets the agent to the default model. */
  updateAgentModel: (id: string, modelRef: string | null) => Promise<void>
  deleteAgent: (id: string) => Promise<void>

  // For extensions. No page uses these.
  assignChannel: (id: string, channelType: string) => Promise<void>
  removeChannel: (id: string, channelType: string) => Promise<void>
  clearError: () => void
}

const emptySnapshot: AgentsSnapshot = {
  agents: [],
  defaultAgentId: "main",
  defaultModelRef: null,
  configuredChannelTypes: [],
  channelOwners: {},
  channelAccountOwners: {},
}

export const useAgentsStore = create<AgentsStore>()(set => {
  /** Applies a snapshot of the agents, which every action of the main process returns. */
  const apply = (snapshot: Partial<AgentsSnapshot> | null | undefined) => {
    if (!snapshot) return
    const keys = Object.keys(emptySnapshot) as (keyof AgentsSnapshot)[]
    const whole = Object.fromEntries(keys.map(key => [key, snapshot[key] ?? emptySnapshot[key]]))
    const { agents, defaultAgentId, ...others } = whole as unknown as AgentsSnapshot
    set({
      ...others,
      // The configuration can have ids in upper case, but the keys of chats have them in lower case.
      agents: agents.map(agent => ({ ...agent, id: agent.id.toLowerCase() })),
      defaultAgentId: defaultAgentId.toLowerCase(),
    })
  }
  const change = async (request: () => Promise<AgentsSnapshot>) => {
    set({ error: null })
    try {
      apply(await request())
    } catch (error) {
      set({ error: String(error) })
      throw error
    }
  }

  return {
    ...emptySnapshot,
    loading: false,
    error: null,

    fetchAgents: async () => {
      set({ loading: true })
      await change(hostApi.agents.list).catch(() => {})
      set({ loading: false })
    },
    createAgent: (name, options) =>
      change(() => hostApi.agents.create({ name, inheritWorkspace: options?.inheritWorkspace })),
    updateAgent: (id, name) => change(() => hostApi.agents.update(id, { name })),
    updateAgentModel: (id, modelRef) => change(() => hostApi.agents.updateModel(id, modelRef)),
    deleteAgent: id => change(() => hostApi.agents.delete(id)),
    assignChannel: (id, channelType) => change(() => hostApi.agents.assignChannel(id, channelType)),
    removeChannel: (id, channelType) => change(() => hostApi.agents.removeChannel(id, channelType)),
    clearError: () => set({ error: null }),
  }
})
