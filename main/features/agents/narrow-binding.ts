import { defaultAccountId } from "../../../common/channel-types.ts"
import { fieldsOf, type JsonObject } from "../../../common/plain-object.ts"
import { accountIdsIn } from "../../gateway/config/channel-lists.ts"
import { listAgentEntries } from "./agent-entries.ts"
import { bindingsOf, setBinding } from "./bindings.ts"

/**
 * Replaces the binding of a whole channel by one binding for each of its accounts. Each account keeps its agent, but
 * new accounts aren't included, and a single one can be unbound.
 */
export function narrowChannelBinding(config: JsonObject, channelId: string): void {
  const { agentId, accounts } = bindingsOf(config, channelId)
  if (!agentId) return
  const agents = listAgentEntries(config).map(({ id }) => id.trim().toLowerCase())
  setBinding(config, channelId)
  if (!agents.includes(agentId)) return
  const ids = accountIdsIn(fieldsOf(fieldsOf(config.channels)[channelId]))
  for (const id of ids.length ? ids : [defaultAccountId]) {
    if (!agents.includes(accounts.get(id) ?? "")) setBinding(config, channelId, id, agentId)
  }
}
