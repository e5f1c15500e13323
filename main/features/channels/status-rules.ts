import type { ChannelConnection } from "../../../common/channel-accounts.ts"
import {
  type AccountReport,
  accountHasError,
  type ChannelSummary,
  isAccountLive,
  summaryHasError,
} from "../../../common/channel-liveness.ts"

/**
 * Returns an account's status. An error comes first, even if the account is connected: it is what the user wants to
 * read.
 */
export function accountStatus(account: AccountReport, isGatewayDegraded: boolean): ChannelConnection {
  if (accountHasError(account)) return "error"
  if (isGatewayDegraded) return "degraded"
  return isAccountLive(account) ? "connected" : "disconnected"
}

/** Returns a channel's status. One connected account is enough for "connected". */
export function channelStatus(
  accounts: AccountReport[],
  summary: ChannelSummary | undefined,
  isGatewayDegraded: boolean,
): ChannelConnection {
  if (accounts.some(account => isAccountLive(account))) return "connected"
  if (accounts.some(accountHasError) || summaryHasError(summary)) return "error"
  return isGatewayDegraded ? "degraded" : "disconnected"
}
