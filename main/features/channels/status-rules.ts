import type { ChannelConnection } from "../../../common/channel-accounts.ts"
import {
  accountHasError,
  type ChannelSigns,
  type ChannelSummary,
  isAccountLive,
  summaryHasError,
} from "../../../common/channel-liveness.ts"

/** Its own error is what the user wants to read of an account, even if it is connected. */
export function accountStatus(account: ChannelSigns, isGatewayDegraded: boolean): ChannelConnection {
  if (accountHasError(account)) return "error"
  if (isGatewayDegraded) return "degraded"
  return isAccountLive(account) ? "connected" : "disconnected"
}

/** A channel works as long as one of its accounts does. */
export function channelStatus(
  accounts: ChannelSigns[],
  summary: ChannelSummary | undefined,
  isGatewayDegraded: boolean,
): ChannelConnection {
  if (accounts.some(account => isAccountLive(account))) return "connected"
  if (accounts.some(accountHasError) || summaryHasError(summary)) return "error"
  return isGatewayDegraded ? "degraded" : "disconnected"
}
