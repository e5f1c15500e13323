import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { accountIdsIn } from "../../gateway/config/channel-lists.ts"
import { bindingsOf } from "./bindings.ts"

/** Finds out which agent answers in each channel, and in each account of it. */
export function findChannelOwners(config: JsonObject, channelIds: string[], defaultAgentId: string) {
  const channels: Record<string, string> = {}
  const accounts: Record<string, string> = {}
  const pairs = new Set<string>()
  for (const channel of channelIds) {
    const bindings = bindingsOf(config, channel)
    const owned = accountIdsOf(config, channel).flatMap(accountId => {
      // The default account inherits the channel's binding, but only if no account has a binding of its own.
      const rest = accountId === "default" && !bindings.accounts.size ? bindings.agentId : undefined
      const agentId = bindings.accounts.get(accountId) ?? rest
      return agentId ? [{ accountId, agentId }] : []
    })
    for (const { accountId, agentId } of owned) {
      accounts[`${channel}:${accountId}`] = agentId
      pairs.add(`${channel}:${agentId}`)
    }
    const owner = owned[0]?.agentId ?? bindings.agentId ?? defaultAgentId
    channels[channel] = owner
    pairs.add(`${channel}:${owner}`)
  }
  return { channels, accounts, has: (channel: string, agentId: string) => pairs.has(`${channel}:${agentId}`) }
}

function accountIdsOf(config: JsonObject, channelId: string): string[] {
  const settings = isPlainObject(config.channels) ? config.channels[channelId] : undefined
  if (!isPlainObject(settings) || settings.enabled === false) return []
  const ids = accountIdsIn(settings)
  return ids.length ? ids : ["default"]
}
