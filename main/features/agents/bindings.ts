import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"

/** Has one agent answer in a channel, or in one account of it. */
interface Binding {
  agentId: string
  match: { channel: string; accountId?: string }
}

/** The gateway knows more kinds of bindings. They aren't ours to read or change. */
function isChannelBinding(value: unknown): value is Binding {
  if (!isPlainObject(value) || !isPlainObject(value.match)) return false
  const { channel, accountId, ...others } = value.match
  return (
    isFilled(value.agentId) &&
    isFilled(channel) &&
    (accountId === undefined || typeof accountId === "string") &&
    !Object.keys(others).length
  )
}

const isFilled = (value: unknown) => typeof value === "string" && value !== ""

interface ChannelBindings {
  /** Who answers in the accounts that have no binding of their own. */
  agentId?: string
  /** By account. */
  accounts: Map<string, string>
}

/** Who answers in a channel. Of several bindings for the same the last one counts. */
export function bindingsOf(config: JsonObject, channelId: string): ChannelBindings {
  const found: ChannelBindings = { accounts: new Map() }
  for (const binding of Array.isArray(config.bindings) ? config.bindings : []) {
    if (!isChannelBinding(binding) || binding.match.channel !== channelId) continue
    const agentId = binding.agentId.trim().toLowerCase()
    const accountId = binding.match.accountId?.trim()
    if (accountId) found.accounts.set(accountId, agentId)
    else found.agentId = agentId
  }
  return found
}
