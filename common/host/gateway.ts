import type { CapabilitySnapshot } from "../gateway-health.ts"
import type { GatewayStatus } from "../gateway-status.ts"

/** `uptime` is in whole seconds. */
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
  /** The address of the gateway's own web page; `view` is "dreams" or anything else for its start page. */
  controlUi(payload?: { view?: string }): { success: true; url: string; token: string; port: number }
  /** Answers what the gateway answers. */
  rpc(payload: { method: string; params?: unknown; timeoutMs?: number }): unknown
}
