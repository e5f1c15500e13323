import { fieldsOf } from "../../../common/plain-object.ts"
import { listAllSessions } from "../../chat/sessions/all-sessions.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { bindingsOf } from "./bindings.ts"

/**
 * Returns the agent that is bound to an account or, failing that, to its whole channel. Returns null if there is none.
 */
export async function findAgentForChannel(channelId: string, accountId?: string): Promise<string | null> {
  const { accounts, agentId } = bindingsOf(await readGatewayConfig(), channelId)
  return accounts.get(accountId?.trim() ?? "") ?? agentId ?? null
}

/** Returns the account through which the recipient got earlier messages, or null. */
export async function findDeliveryAccountId(recipient: string, channelId: string): Promise<string | null> {
  for (const { deliveryContext } of await listAllSessions()) {
    const { to, channel, accountId } = fieldsOf(deliveryContext)
    if (to === recipient && channel === channelId && typeof accountId === "string") return accountId
  }
  return null
}
