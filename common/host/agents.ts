export interface AgentRecord {
  id: string
  name: string
  isDefault: boolean
  /** The model's name without its provider, or "Not configured". */
  modelDisplay: string
  /** The model in use: the agent's own or the default one. */
  modelRef: string | null
  overrideModelRef: string | null
  inheritedModel: boolean
  workspace: string
  agentDir: string
  mainSessionKey: string
  channelTypes: string[]
}

export interface AgentsSnapshot {
  agents: AgentRecord[]
  defaultAgentId: string
  defaultModelRef: string | null
  configuredChannelTypes: string[]
  /** From a gateway channel to the agent that answers in it. */
  channelOwners: Record<string, string>
  /** The same from "channel:account". */
  channelAccountOwners: Record<string, string>
}

type Changed = { success: true } & AgentsSnapshot

export interface AgentsActions {
  list(): Changed
  create(payload: { name: string; inheritWorkspace?: boolean }): Changed
  update(payload: { id: string; name: string }): Changed
  /** Null goes back to the default model. */
  updateModel(payload: { id: string; modelRef: string | null }): Changed
  delete(payload: { id: string }): Changed
  assignChannel(payload: { id: string; channelType: string }): Changed
  removeChannel(payload: { id: string; channelType: string }): Changed
}
