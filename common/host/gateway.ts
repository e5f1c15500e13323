import type { CapabilitySnapshot } from "../gateway-health.ts"
import type { GatewayStatus } from "../gateway-status.ts"

/** `uptime` is in seconds. */
export type GatewayHealth = { capabilities?: CapabilitySnapshot } & (
  | { ok: true; uptime?: number }
  | { ok: false; error: string }
)

export interface GatewayActions {
  status(): GatewayStatus
  start(): { success: true }
  stop(): { success: true }
  restart(payload?: { reason?: string }): { success: true }
  health(payload?: { probe?: boolean }): GatewayHealth
  /**
   * Returns the URL of the gateway's own web page. The view "dreams" is the page about the agent's memories, any other
   * the start page. For 90 seconds, also approves the pairing of clients on this computer. Only the pages of other
   * versions of the gateway need that.
   */
  controlUi(payload?: { view?: string }): { success: true; url: string; token: string; port: number }
  /** Returns the gateway's response. */
  rpc(payload: { method: string; params?: unknown; timeoutMs?: number }): unknown
}
