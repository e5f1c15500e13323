import { logger } from "../../core/logger.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"

export type RefreshableGateway = Pick<GatewayManager, "getStatus" | "debouncedReload" | "debouncedRestart">

interface RefreshOptions {
  /** If not set, a stopped gateway is started. */
  onlyIfRunning?: boolean
  /** A reload doesn't change the environment of the gateway's process, which may contain keys. */
  mode?: "reload" | "restart"
  delayMs?: number
}

export function scheduleGatewayRefresh(
  gateway: RefreshableGateway | undefined,
  message: string,
  { onlyIfRunning = false, mode = "reload", delayMs }: RefreshOptions = {},
): void {
  if (!gateway || (onlyIfRunning && gateway.getStatus().state === "stopped")) return
  logger.info(message)
  if (mode === "restart") gateway.debouncedRestart(delayMs)
  else gateway.debouncedReload(delayMs)
}
