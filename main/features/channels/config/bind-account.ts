import { defaultAccountId, toGatewayChannelId } from "../../../../common/channel-types.ts"
import { fieldsOf, type JsonObject } from "../../../core/plain-object.ts"
import { listAgentEntries, mainAgentId } from "../../agents/agent-entries.ts"
import { setBinding } from "../../agents/bindings.ts"
import { narrowChannelBinding } from "../../agents/narrow-binding.ts"
import { findMessenger } from "../messengers/index.ts"
import { gatherAccounts } from "./account-layout.ts"

export interface AccountToSave {
  channelType: string
  /** Without it the default account is saved, and nobody is bound. */
  accountId?: string
  /** Who answers there. */
  agentId?: string
}

/**
 * Binds an account that is about to be saved. Without an agent a known account stays with the one that it has, or with
 * none, and a new one goes to the agent that it was made for.
 */
export function bindAccount(config: JsonObject, { channelType, accountId, agentId }: AccountToSave): void {
  if (!accountId) return
  const channelId = toGatewayChannelId(channelType)
  const channel = structuredClone(fieldsOf(fieldsOf(config.channels)[channelId]))
  const isKnown = Object.hasOwn(gatherAccounts(channel, findMessenger(channelId)), accountId)
  const isDefault = accountId === defaultAccountId
  const find = (wanted?: string) =>
    listAgentEntries(config).find(({ id }) => id.toLowerCase() === wanted?.toLowerCase())
  const agent = find(agentId) ?? (isKnown ? undefined : find(isDefault ? mainAgentId : accountId))
  if (!isDefault) narrowChannelBinding(config, channelId)
  if (agent) setBinding(config, channelId, accountId, agent.id)
}
