import { defaultAccountId, toGatewayChannelId } from "../../../../common/channel-types.ts"
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { listAgentEntries, mainAgentId } from "../../agents/agent-entries.ts"
import { setBinding } from "../../agents/bindings.ts"
import { narrowChannelBinding } from "../../agents/narrow-binding.ts"
import { findMessenger } from "../messengers/index.ts"
import { moveFieldsToAccounts } from "./account-layout.ts"

export interface AccountToSave {
  channelType: string
  /** If undefined, the default account is saved and no agent is bound. */
  accountId?: string
  /** The agent that is to answer in the account. */
  agentId?: string
}

/**
 * Binds an account that is about to be saved. Without an agent, an existing account keeps its agent or remains unbound,
 * and a new one is bound to the agent that it was created for.
 */
export function bindAccount(config: JsonObject, { channelType, accountId, agentId }: AccountToSave): void {
  if (!accountId) return
  const channelId = toGatewayChannelId(channelType)
  const channel = structuredClone(fieldsOf(fieldsOf(config.channels)[channelId]))
  const isKnown = Object.hasOwn(moveFieldsToAccounts(channel, findMessenger(channelId)), accountId)
  const isDefault = accountId === defaultAccountId
  const find = (wanted?: string) =>
    listAgentEntries(config).find(({ id }) => id.toLowerCase() === wanted?.toLowerCase())
  const agent = find(agentId) ?? (isKnown ? undefined : find(isDefault ? mainAgentId : accountId))
  if (!isDefault) narrowChannelBinding(config, channelId)
  if (agent) setBinding(config, channelId, accountId, agent.id)
}
