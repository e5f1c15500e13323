import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { deleteChannelAccountConfig } from "../channels/config/delete-channel.ts"
import { accountsOwnedBy } from "./agents-snapshot.ts"
import { getAgentsSnapshot } from "./read-snapshot.ts"

/** Deletes the accounts of a channel in which an agent answers. `channelId` is the gateway's id of the channel. */
export async function removeChannelOfAgent(agentId: string, channelId: string): Promise<AgentsSnapshot> {
  const prefix = `${channelId}:`
  for (const account of accountsOwnedBy(await getAgentsSnapshot(), agentId)) {
    if (account.startsWith(prefix)) await deleteChannelAccountConfig(channelId, account.slice(prefix.length))
  }
  return getAgentsSnapshot()
}
