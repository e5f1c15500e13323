import type { ChannelAccountsView, ChannelView } from "../../../common/channel-accounts.ts"
import { logger } from "../../core/logger.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { type ChannelsStatus, readChannelsStatus } from "./channels-status.ts"
import { describeSnapshot } from "./describe-snapshot.ts"
import { summarizeGatewayHealth } from "./gateway-health.ts"
import { channelsStatusCache, getChannelsStatusDiagnostics } from "./status-cache.ts"
import { buildChannelViews } from "./view-channels.ts"

interface Context {
  gatewayManager: Pick<GatewayManager, "rpc" | "getStatus" | "getDiagnostics">
}

interface ViewOptions {
  /** Makes the gateway check its connections to the messengers. */
  probe?: boolean
  /** Shows what is configured, without a request to the gateway and regardless of its health. */
  skipRuntime?: boolean
  /** Together with `skipRuntime`: adds the gateway's last response, if it is recent. */
  useCachedRuntime?: boolean
}

/** Describes all channels and their accounts: the status of each, and which agent answers there. */
export async function buildChannelAccountsView(
  { gatewayManager }: Context,
  { probe = false, skipRuntime = false, useCachedRuntime = false }: ViewOptions = {},
): Promise<ChannelAccountsView> {
  const startedAt = Date.now()
  const received = skipRuntime ? undefined : await requestChannelsStatus(gatewayManager, probe)
  const snapshot = received ?? (skipRuntime && !useCachedRuntime ? undefined : channelsStatusCache.getFresh())
  const status = gatewayManager.getStatus()
  const gatewayHealth = summarizeGatewayHealth({
    status,
    diagnostics: gatewayManager.getDiagnostics(),
    ...getChannelsStatusDiagnostics(),
  })
  const channels = buildChannelViews(await readGatewayConfig(), snapshot, {
    degradedBy: skipRuntime ? undefined : gatewayHealth.reasons[0],
    isReportMissing: !skipRuntime && !snapshot && status.state === "running",
    isCached: !received,
  })
  logger.info(
    `[channels.accounts] response mode=${skipRuntime ? "config" : "runtime"} probe=${Number(probe)} ` +
      `elapsedMs=${Date.now() - startedAt} view=${channels.map(summarizeChannel).join(",")}`,
  )
  return { channels, gatewayHealth }
}

const summarizeChannel = ({ channelType, status }: ChannelView) => `${channelType}:${status}`

async function requestChannelsStatus(
  gatewayManager: Context["gatewayManager"],
  probe: boolean,
): Promise<ChannelsStatus | undefined> {
  const requestedAt = Date.now()
  const request = `[channels.accounts] channels.status probe=${Number(probe)}`
  try {
    const response = await gatewayManager.rpc("channels.status", { probe }, probe ? 5000 : 8000)
    const snapshot = readChannelsStatus(response)
    channelsStatusCache.recordSuccess(snapshot)
    logger.info(`${request} elapsedMs=${Date.now() - requestedAt} snapshot=${describeSnapshot(snapshot)}`)
    return snapshot
  } catch {
    channelsStatusCache.recordFailure()
    logger.warn(`${request} failed after ${Date.now() - requestedAt}ms`)
    return undefined
  }
}
