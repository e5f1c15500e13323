/*
 * Replaces the connection to a gateway process that keeps running. The old socket, its watchers
 * and its pending calls are ended before the new one is opened, and a result of false lets the
 * caller restart the process instead.
 */
import { logger } from "../../../core/logger.ts"
import type { GatewayCore } from "../core.ts"
import type { Readiness } from "../start/readiness.ts"
import { endConnectionWatch } from "./end-watch.ts"
import { checkHealth } from "./health.ts"

/** Opens a new socket to the same process. Returns whether it is open. */
export async function reconnectWithoutRestart(core: GatewayCore, readiness: Readiness): Promise<boolean> {
  const { child, connection, status } = core
  if (!child.pid) return false
  connection.drop()
  endConnectionWatch(core)
  readiness.reset()
  connection.failPending("Gateway reconnecting")
  const disconnected = { gatewayReady: false, connectedAt: undefined, uptime: undefined }
  status.set({ state: "reconnecting", ...disconnected })
  // Awaited only below, so that the generation of this very attempt can be noted first.
  const connected = connection.connect(status.current.port, core.deviceIdentity)
  const { generation } = connection
  try {
    await connected
    // The socket may have closed again by the time the connection is reported as made.
    if (!connection.isOpen) return false
    core.healthCheck.start()
    return (await checkHealth(core, { probe: true })).ok
  } catch (error) {
    logger.warn("[gateway-run-isolation] Existing Gateway transport reconnect failed", error)
    // A newer connection or a stop sets the status itself.
    if (generation === connection.generation) status.set({ state: "stopped", ...disconnected })
    return false
  }
}
