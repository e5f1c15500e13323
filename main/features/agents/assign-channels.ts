import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { logger } from "../../core/logger.ts"
import { listAgentEntries, ownAccountOf, requireAgentEntry } from "./agent-entries.ts"
import { setBinding } from "./bindings.ts"
import { editAgents } from "./edit-agents.ts"

/** Assigns an agent's own account of a channel to it. `channelType` is the gateway's id of the channel. */
export async function assignChannelToAgent(agentId: string, channelType: string): Promise<AgentsSnapshot> {
  const accountId = ownAccountOf(agentId)
  const snapshot = await assign(agentId, channelType, accountId)
  logger.info("Assigned channel to agent", { agentId, channelType, accountId })
  return snapshot
}

export async function assignChannelAccountToAgent(
  agentId: string,
  channelType: string,
  rawAccountId: string,
): Promise<AgentsSnapshot> {
  const accountId = rawAccountId.trim()
  if (!accountId) throw new Error("accountId is required")
  const snapshot = await assign(agentId, channelType, accountId)
  logger.info("Assigned channel account to agent", { agentId, channelType, accountId })
  return snapshot
}

const assign = (agentId: string, channelType: string, accountId: string) =>
  editAgents(config => {
    requireAgentEntry(listAgentEntries(config), agentId)
    setBinding(config, channelType, accountId, agentId)
  })

/**
 * Removes the binding of one account or, without an account, that of the channel as a whole. In that case the bindings
 * of its accounts stay.
 */
export async function clearChannelBinding(channelType: string, accountId?: string): Promise<AgentsSnapshot> {
  const snapshot = await editAgents(config => setBinding(config, channelType, accountId))
  logger.info("Cleared channel binding", { channelType, accountId })
  return snapshot
}
