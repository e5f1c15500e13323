import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { readSessionIndex, type SessionEntry, type SessionIndex } from "../../chat/sessions/session-index.ts"
import { isPlainObject } from "../../core/plain-object.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"
import { bindingsOf } from "./bindings.ts"

/** Who answers in a channel, or in one account of it. Null when that is bound to nobody. */
export async function findAgentForChannel(channelId: string, accountId?: string): Promise<string | null> {
  const { accounts, agentId } = bindingsOf(await readGatewayConfig(), channelId)
  return accounts.get(accountId?.trim() ?? "") ?? agentId ?? null
}

/** The account over which the recipient was written to before. */
export async function findDeliveryAccountId(recipient: string, channelId: string): Promise<string | null> {
  const folder = join(getBrantlixStateDir(), "agents")
  for (const agentId of await readdir(folder).catch(() => [])) {
    const index = await readSessionIndex(join(folder, agentId, "sessions")).catch(() => ({}))
    for (const { deliveryContext } of sessionIndexEntries(index)) {
      if (!isPlainObject(deliveryContext)) continue
      const { to, channel, accountId } = deliveryContext
      if (to === recipient && channel === channelId && typeof accountId === "string") return accountId
    }
  }
  return null
}

/** The sessions of an index in either of its layouts. */
export function sessionIndexEntries({ sessions, ...others }: SessionIndex): SessionEntry[] {
  return [...Object.values(others), ...(Array.isArray(sessions) ? sessions : [])].filter(isPlainObject)
}
