import type { AccountReport, ChannelSummary } from "../../../common/channel-liveness.ts"
import { fieldsOf, isPlainObject } from "../../../common/plain-object.ts"
import { stringOrEmpty } from "../../core/text-of.ts"

/**
 * An account as the gateway reports it. The types of its fields aren't checked, so only `true` itself counts as true.
 */
export interface RuntimeAccount extends AccountReport {
  accountId?: string
  name?: string
  configured?: boolean
}

/** The gateway's response to `channels.status`, by the gateway's ids of the channels. */
export interface ChannelsStatus {
  accounts: Map<string, RuntimeAccount[]>
  summaries: Map<string, ChannelSummary>
  defaultAccountIds: Map<string, string>
}

export function readChannelsStatus(payload: unknown): ChannelsStatus {
  const { channelAccounts, channels, channelDefaultAccountId } = fieldsOf(payload)
  const entriesOf = (value: unknown) => Object.entries(fieldsOf(value))
  return {
    accounts: new Map(
      entriesOf(channelAccounts).map(([id, list]) => [
        id,
        Array.isArray(list) ? list.filter(isPlainObject) : [],
      ]),
    ),
    summaries: new Map(entriesOf(channels).map(([id, summary]) => [id, fieldsOf(summary)])),
    defaultAccountIds: new Map(
      entriesOf(channelDefaultAccountId).map(([id, account]) => [id, stringOrEmpty(account)]),
    ),
  }
}
