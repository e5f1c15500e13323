import type { ChannelView } from "../channel-accounts.ts"
import type { CapabilitySnapshot, GatewayHealthSummary } from "../gateway-health.ts"
import type { GatewayStatus } from "../gateway-status.ts"

export interface GatewayDiagnosticsSnapshot {
  /** Epoch milliseconds. */
  capturedAt: number
  platform: string
  /** `state` describes the gateway's health, unlike the `state` of `GatewayStatus`. */
  gateway: Omit<GatewayStatus, "state"> & GatewayHealthSummary & { capabilities?: CapabilitySnapshot }
  channels: ChannelView[]
  tessroLogTail: string
  gatewayLogTail: string
  gatewayErrLogTail: string
}

export interface AcpTraceEntry {
  seq: number
  /** ISO time. */
  timestamp: string
  source: "main" | "renderer"
  event: string
  direction?: string
  sessionKey?: string
  generation?: number
  /** Long values are shortened, and secrets are masked. */
  details?: unknown
}

export interface AcpTraceSnapshot {
  /** Epoch milliseconds. */
  capturedAt: number
  maxSize: number
  size: number
  /** The oldest entry comes first. */
  entries: AcpTraceEntry[]
}

export type AcpTraceReport = Pick<
  AcpTraceEntry,
  "event" | "direction" | "sessionKey" | "generation" | "details"
>

export interface DiagnosticsActions {
  gatewaySnapshot(): GatewayDiagnosticsSnapshot
  acpTrace(): AcpTraceSnapshot
  recordAcpTrace(payload: AcpTraceReport): { success: true } | { success: false; error: string }
}
