import { listAllSessions } from "../../chat/sessions/all-sessions.ts"
import { fieldsOf } from "../../core/plain-object.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { bindingsOf } from "./bindings.ts"

/** Who answers in a channel, or in one account of it. Null when that is bound to nobody. */
export async function findAgentForChannel(channelId: string, accountId?: string): Promise<string | null> {
  const { accounts, agentId } = bindingsOf(await readGatewayConfig(), channelId)
  return accounts.get(accountId?.trim() ?? "") ?? agentId ?? null
}

/** The account over which the recipient was written to before. */
export async function findDeliveryAccountId(recipient: string, channelId: string): Promise<string | null> {
  for (const { deliveryContext } of await listAllSessions()) {
    const { to, channel, accountId } = fieldsOf(deliveryContext)
    if (to === recipient && channel === channelId && typeof accountId === "string") return accountId
  }
  return null
}
