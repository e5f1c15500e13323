import {
  type AccountReport,
  accountHasError,
  type ChannelSummary,
  isAccountLive,
  summaryHasError,
} from "../../../../common/channel-liveness.ts"
import type { ChannelStatus } from "../../../core/gateway-events/channel-status.ts"

/**
 * Returns the status by which a messenger is reconnected automatically, from the states of all its accounts. The
 * channels page shows that of `channelStatus` in the main process instead.
 */
export function aggregateChannelStatus(
  accounts: readonly AccountReport[],
  summary?: ChannelSummary,
): ChannelStatus {
  if (accounts.some(account => isAccountLive(account))) return "connected"
  if (accounts.some(accountHasError) || summaryHasError(summary)) return "error"
  // No account gets this far while it runs: without an error, `isAccountLive` is true.
  return accounts.some(({ running }) => running) ? "connecting" : "disconnected"
}
