import {
  type AccountReport,
  accountHasError,
  type ChannelSummary,
  isAccountLive,
  summaryHasError,
} from "../../../../common/channel-liveness.ts"
import type { ChannelStatus } from "../../../core/gateway-events/channel-status.ts"

/** Returns a messenger's status from the states of all its accounts. */
export function aggregateChannelStatus(
  accounts: readonly AccountReport[],
  summary?: ChannelSummary,
): ChannelStatus {
  if (accounts.some(account => isAccountLive(account))) return "connected"
  if (accounts.some(accountHasError) || summaryHasError(summary)) return "error"
  return accounts.some(({ running }) => running) ? "connecting" : "disconnected"
}
