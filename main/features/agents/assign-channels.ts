import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { logger } from "../../core/logger.ts"
import { listAgentEntries, mainAgentId, requireAgentEntry } from "./agent-entries.ts"
import { bindingsWithout, setBinding, storeBindings } from "./bindings.ts"
import { editAgents } from "./edit-agents.ts"

/** Channels are meant by the gateway's names for them. */

/** An agent has an account of its own in each channel, and the main one has the first. */
export async function assignChannelToAgent(agentId: string, channelType: string): Promise<AgentsSnapshot> {
  const accountId = agentId === mainAgentId ? "default" : agentId
  const snapshot = await assign(agentId, channelType, accountId)
  logger.info("Assigned channel to agent", { agentId, channelType, accountId })
  return snapshot
}

export async function assignChannelAccountToAgent(
  agentId: string,
  channelType: string,
  givenAccount: string,
): Promise<AgentsSnapshot> {
  const accountId = givenAccount.trim()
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

/** Without an account the binding of the whole channel goes, and those of its accounts stay. */
export async function clearChannelBinding(channelType: string, accountId?: string): Promise<AgentsSnapshot> {
  const snapshot = await editAgents(config => setBinding(config, channelType, accountId))
  logger.info("Cleared channel binding", { channelType, accountId })
  return snapshot
}

export async function clearChannelBindings(channelType: string): Promise<void> {
  await editAgents(config => {
    if (!Array.isArray(config.bindings)) return false
    storeBindings(
      config,
      bindingsWithout(config, ({ match }) => match.channel === channelType),
    )
    logger.info("Cleared all bindings for channel", { channelType })
  })
}
