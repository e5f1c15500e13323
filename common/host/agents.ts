export interface AgentRecord {
  id: string
  name: string
  isDefault: boolean
  /** The last part of the model's name, without the provider, or "Not configured". */
  modelDisplay: string
  /** The agent's own model, or else the default one. */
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
  /** The agent that answers in a channel, by the gateway's name of the channel. */
  channelOwners: Record<string, string>
  /** The agent that answers in an account of a channel, by "channel:account". */
  channelAccountOwners: Record<string, string>
}

type Changed = { success: true } & AgentsSnapshot

export interface AgentsActions {
  list(): Changed
  create(payload: { name: string; inheritWorkspace?: boolean }): Changed
  update(payload: { id: string; name: string }): Changed
  /** With null, the agent uses the default model. */
  updateModel(payload: { id: string; modelRef: string | null }): Changed
  delete(payload: { id: string }): Changed
  /**
   * `channelType` is the gateway's id of the channel here, as in `channelOwners`: "brantlix-weixin", not "wechat".
   */
  assignChannel(payload: { id: string; channelType: string }): Changed
  /** `channelType` is the gateway's id, as above. Changes nothing if the agent has no account of this channel. */
  removeChannel(payload: { id: string; channelType: string }): Changed
}
