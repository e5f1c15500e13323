import type { GatewayState } from "./gateway-status.ts"

/** Counters and times (epoch milliseconds) that tell how well the gateway responds. */
export interface GatewayDiagnostics {
  consecutiveHeartbeatMisses: number
  consecutiveRpcFailures: number
  lastAliveAt?: number
  lastRpcSuccessAt?: number
  lastRpcFailureAt?: number
  lastRpcFailureMethod?: string
  lastHeartbeatTimeoutAt?: number
  lastSocketCloseAt?: number
  lastSocketCloseCode?: number
}

/** The last known state of one of the gateway's subsystems. */
export type CapabilityState =
  | { state: "unknown" }
  | { state: "healthy"; checkedAt: number; payload: unknown; durationMs?: number }
  | { state: "degraded"; checkedAt: number; error: string; durationMs?: number }

/** Whether calls reach the gateway, according to the last call that could tell. */
export interface CoreProbe {
  ok: boolean
  checkedAt: number
  durationMs: number
  error?: string
}

export type RunPhase = "starting" | "model" | "thinking" | "tool" | "command" | "patch" | "approval"

export interface RunActivityEntry {
  runId: string
  sessionKey?: string
  phase: RunPhase
  /** Set only in the phase "tool". */
  toolName?: string
  startedAt: number
  updatedAt: number
}

export interface RunActivitySnapshot {
  activeCount: number
  /** The most recently updated run comes first. */
  activeRuns: (RunActivityEntry & { durationMs: number })[]
}

export interface CapabilitySnapshot {
  core: {
    process: GatewayState
    transport: "connected" | "disconnected"
    rpcRouter: "blocked" | "ready" | "unknown"
    lastProbe?: CoreProbe
  }
  brantlixHealth: CapabilityState
  brantlixStatus: CapabilityState
  presence: CapabilityState
  channels: CapabilityState
  memory: CapabilityState
  diagnostics: GatewayDiagnostics
  runActivity: RunActivitySnapshot
  summary?: GatewayHealthSummary
}

export type GatewayHealthState = "healthy" | "degraded" | "unresponsive"

export type GatewayHealthReason =
  | "gateway_error"
  | "gateway_not_running"
  | "gateway_unresponsive"
  | "gateway_degraded"
  | "rpc_timeout"
  | "channels_status_timeout"

/** Whether the gateway works, and if not, why. Shown on the channels page. */
export interface GatewayHealthSummary {
  state: GatewayHealthState
  reasons: GatewayHealthReason[]
  consecutiveHeartbeatMisses: number
  lastAliveAt?: number
  lastRpcSuccessAt?: number
  lastRpcFailureAt?: number
  lastRpcFailureMethod?: string
  lastChannelsStatusOkAt?: number
  lastChannelsStatusFailureAt?: number
}
