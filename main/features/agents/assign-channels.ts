import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { logger } from "../../core/logger.ts"
import { listAgentEntries, ownAccountIdOf, requireAgentEntry } from "./agent-entries.ts"
import { setBinding } from "./bindings.ts"
import { editAgents } from "./edit-agents.ts"

/** Assigns an agent's own account of a channel to it. `channelId` is the gateway's id of the channel. */
export async function assignChannelToAgent(agentId: string, channelId: string): Promise<AgentsSnapshot> {
  const accountId = ownAccountIdOf(agentId)
  const snapshot = await assign(agentId, channelId, accountId)
  logger.info("Assigned channel to agent", { agentId, channelType: channelId, accountId })
  return snapshot
}

export async function assignChannelAccountToAgent(
  agentId: string,
  channelId: string,
  rawAccountId: string,
): Promise<AgentsSnapshot> {
  const accountId = rawAccountId.trim()
  if (!accountId) throw new Error("accountId is required")
  const snapshot = await assign(agentId, channelId, accountId)
  logger.info("Assigned channel account to agent", { agentId, channelType: channelId, accountId })
  return snapshot
}

const assign = (agentId: string, channelId: string, accountId: string) =>
  editAgents(config => {
    requireAgentEntry(listAgentEntries(config), agentId)
    setBinding(config, channelId, accountId, agentId)
  })

/**
 * Removes the binding of one account or, without an account, that of the channel as a whole. In that case the bindings
 * of its accounts stay.
 */
export async function clearChannelBinding(channelId: string, accountId?: string): Promise<AgentsSnapshot> {
  const snapshot = await editAgents(config => setBinding(config, channelId, accountId))
  logger.info("Cleared channel binding", { channelType: channelId, accountId })
  return snapshot
}
