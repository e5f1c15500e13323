import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"

/** An entry of `bindings` in the configuration: which agent answers in a channel, or in one account of it. */
interface Binding {
  agentId: string
  match: { channel: string; accountId?: string }
}

/**
 * Whether this is the binding of a channel or an account. The gateway has other kinds as well, which the application
 * neither reads nor changes.
 */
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
  /** The agent of the binding that names no account. */
  agentId?: string
  /** Agent ids, by account. */
  accounts: Map<string, string>
}

/**
 * Returns the agents that are bound to a channel and its accounts. If several bindings match the same account, the last
 * one counts.
 */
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

/**
 * Returns the agent that is bound to an account or, failing that, to its whole channel. Returns null if there is none.
 * `channelId` is the gateway's, such as "brantlix-weixin" for WeChat.
 */
export async function findAgentForChannel(channelId: string, accountId?: string): Promise<string | null> {
  const { accounts, agentId } = bindingsOf(await readGatewayConfig(), channelId)
  return accounts.get(accountId?.trim() ?? "") ?? agentId ?? null
}

/** Binds a channel, or one account of it, to an agent. Without an agent, it only removes the binding. */
export function setBinding(config: JsonObject, channel: string, accountId = "", agentId?: string): void {
  const account = accountId.trim()
  const bindings = bindingsWithout(
    config,
    ({ match }) => match.channel === channel && (match.accountId?.trim() ?? "") === account,
  )
  if (agentId) bindings.push({ agentId, match: { channel, ...(account && { accountId: account }) } })
  storeBindings(config, bindings)
}

/** Removes the bindings of a channel and of all its accounts. */
export const removeBindings = (config: JsonObject, channel: string) =>
  storeBindings(
    config,
    bindingsWithout(config, ({ match }) => match.channel === channel),
  )

export function bindingsWithout(config: JsonObject, isDropped: (binding: Binding) => boolean): unknown[] {
  const bindings = Array.isArray(config.bindings) ? config.bindings : []
  return bindings.filter(binding => !isChannelBinding(binding) || !isDropped(binding))
}

function storeBindings(config: JsonObject, bindings: unknown[]): void {
  if (bindings.length) config.bindings = bindings
  else delete config.bindings
}
