/*
 * Judges the connection by its socket, and turns the verdict into an error event or a health
 * result. The health result also carries a snapshot of the supervision, taken after the gateway's
 * own answers have been recorded there. Status, connection and supervision all come from the
 * shared core, so nothing is kept here between calls.
 */
import type { GatewayHealthSummary } from "../../../../common/gateway-health.ts"
import { logger } from "../../../core/logger.ts"
import { callGateway } from "../call-gateway.ts"
import type { GatewayCore } from "../core.ts"

type TransportHealth = { ok: true; uptime?: number } | { ok: false; error: string }

function checkTransportHealth({ connection, status }: GatewayCore): TransportHealth {
  if (!connection.isOpen) return { ok: false, error: "WebSocket not connected" }
  const { connectedAt } = status.current
  // Uptime is in whole seconds: a connection made 90,500 ms ago gives 90. Without a connection
  // time the transport still counts as healthy.
  return connectedAt ? { ok: true, uptime: Math.floor((Date.now() - connectedAt) / 1000) } : { ok: true }
}

/** Emits an "error" event if the socket of a running gateway is no longer open. */
export function reportLostSocket(core: GatewayCore) {
  // In other states, such as reconnecting, a closed socket is expected and is no error.
  if (core.status.current.state !== "running") return
  const health = checkTransportHealth(core)
  if (health.ok) return
  logger.warn(`Gateway health check failed: ${health.error}`)
  core.events.emit("error", new Error(health.error))
}

/** `ok` depends on the socket alone. What the gateway reports about itself is only added to the result. */
export async function checkHealth(core: GatewayCore, { probe = false } = {}) {
  const transport = checkTransportHealth(core)
  const { state, gatewayReady } = core.status.current
  // An undefined gatewayReady passes; only an explicit false skips the calls.
  if (transport.ok && state === "running" && gatewayReady !== false) {
    const timeoutMs = probe ? 8000 : 3000
    // A call that fails leaves its own capability unrecorded, without rejecting the check or
    // losing the other answer.
    const [health, status] = await Promise.allSettled([
      callGateway(core, "health", { probe }, timeoutMs),
      callGateway(core, "status", {}, timeoutMs),
    ])
    if (health.status === "fulfilled") {
      core.supervision.recordCapability("brantlixHealth", { payload: health.value })
    }
    if (status.status === "fulfilled") {
      core.supervision.recordCapability("brantlixStatus", { payload: status.value })
    }
  }
  return { ...transport, capabilities: takeSnapshot(core) }
}

export function takeSnapshot(core: GatewayCore, summary?: GatewayHealthSummary) {
  return core.supervision.snapshot({
    status: core.status.current,
    transportConnected: core.connection.isOpen,
    diagnostics: core.diagnostics.get(),
    summary,
  })
}
