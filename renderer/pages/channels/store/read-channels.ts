import {
  type AccountReport,
  type ChannelSummary,
  isAccountLive,
} from "../../../../common/channel-liveness.ts"
import { defaultAccountId, toChannelType } from "../../../../common/channel-types.ts"
import type { ChannelStatus } from "../../../core/gateway-events/channel-status.ts"
import { getChannelDisplayName } from "../channel-names.ts"
import { aggregateChannelStatus } from "./aggregate-status.ts"

export interface ChannelEntry {
  /** Type and account, as in "telegram-default". */
  id: string
  type: string
  name: string
  status: ChannelStatus
  accountId?: string
  error?: string
  metadata?: { gatewayChannelId: string }
}

interface RuntimeAccount extends AccountReport {
  accountId?: string
  name?: string
}

/** The gateway's response to "channels.status", with the gateway's own ids of the messengers. */
export interface ChannelsSnapshot {
  channelOrder?: string[]
  channels?: Record<string, ChannelSummary & { configured?: boolean; running?: boolean }>
  channelAccounts?: Record<string, RuntimeAccount[]>
  channelDefaultAccountId?: Record<string, string>
}

/**
 * Returns one entry for each messenger that is set up. Its id, name and error are those of one account, mostly the
 * default one.
 */
export function readChannels(snapshot: ChannelsSnapshot): ChannelEntry[] {
  const { channels = {}, channelOrder = Object.keys(channels) } = snapshot
  return channelOrder.filter(id => isSetUp(channels[id])).map(id => readChannel(snapshot, id))
}

const isSetUp = (summary: { configured?: unknown; running?: unknown } = {}) =>
  typeof summary.configured === "boolean" ? summary.configured : typeof summary.running === "boolean"

function readChannel(snapshot: ChannelsSnapshot, gatewayChannelId: string): ChannelEntry {
  const summary = snapshot.channels?.[gatewayChannelId]
  const accounts = snapshot.channelAccounts?.[gatewayChannelId] ?? []
  const defaultId = snapshot.channelDefaultAccountId?.[gatewayChannelId]
  const account =
    accounts.find(({ accountId }) => accountId !== undefined && accountId === defaultId) ??
    accounts.find(one => isAccountLive(one)) ??
    accounts[0]
  const type = toChannelType(gatewayChannelId)
  return {
    id: `${type}-${account?.accountId ?? defaultAccountId}`,
    type,
    name: account?.name || getChannelDisplayName(type),
    status: aggregateChannelStatus(accounts, summary),
    accountId: account?.accountId,
    error: account?.lastError || summary?.error || summary?.lastError,
    metadata: { gatewayChannelId },
  }
}
