import { join } from "node:path"
import type { GatewayDiagnosticsSnapshot } from "../../../common/host/diagnostics.ts"
import { readLastPieces } from "../../core/log-tail.ts"
import { logger } from "../../core/logger.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { buildChannelAccountsView } from "../channels/accounts-view.ts"
import { findSecrets } from "./find-secrets.ts"
import { maskTexts } from "./mask-texts.ts"

const tailLineCount = 200

/**
 * Collects what helps to find a fault. Sends no request to the gateway, which may be what hangs. The user sends the
 * result to others, so secrets are masked.
 */
export async function takeGatewaySnapshot(
  gatewayManager: Pick<GatewayManager, "rpc" | "getStatus" | "getDiagnostics" | "getCapabilitySnapshot">,
): Promise<GatewayDiagnosticsSnapshot> {
  const fromCache = { skipRuntime: true, useCachedRuntime: true }
  const status = gatewayManager.getStatus()
  const { channels, gatewayHealth: health } = await buildChannelAccountsView({ gatewayManager }, fromCache)
  logger.flushSync()
  const snapshot = {
    gateway: { ...status, ...health, capabilities: gatewayManager.getCapabilitySnapshot(health) },
    capturedAt: Date.now(),
    platform: process.platform,
    channels,
    tessroLogTail: await logger.readLogFile(tailLineCount),
    gatewayLogTail: await readGatewayLog("gateway.log"),
    gatewayErrLogTail: await readGatewayLog("gateway.err.log"),
  }
  return maskTexts(snapshot, await findSecrets())
}

/** Reads one of the gateway's logs. They are always in the home folder, wherever its state folder is. */
const readGatewayLog = (name: string) =>
  readLastPieces(join(getBrantlixHome(), "logs", name), tailLineCount).catch(() => "")
