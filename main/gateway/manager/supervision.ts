import type {
  CapabilitySnapshot,
  CoreProbe,
  GatewayDiagnostics,
  GatewayHealthSummary,
  RunActivitySnapshot,
} from "../../../common/gateway-health.ts"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"

export type Capability = "brantlixHealth" | "brantlixStatus" | "presence" | "channels" | "memory"

export type CapabilityResult =
  { payload: unknown; durationMs?: number } | { error: unknown; durationMs: number }

interface SnapshotSource {
  status: GatewayStatus
  transportConnected: boolean
  diagnostics: GatewayDiagnostics
  summary?: GatewayHealthSummary
}

/**
 * Watches the agent runs inside the gateway and what its subsystems say of themselves.
 * Without it no run counts as active, and the answer of a health check has no capabilities.
 */
export interface GatewaySupervision {
  /** At every completed handshake: begins the watch anew. */
  start(): void
  recordEvent(event: RuntimeEvent): void
  /** Ends every watched run for the listeners, since nobody will report its end any more, and stops the watch. */
  interruptAll(): void
  /** Forgets the active runs, not which ones have ended. */
  clear(): void
  activeRuns(): RunActivitySnapshot["activeRuns"]
  recordProbe(probe: CoreProbe): void
  recordCapability(capability: Capability, result: CapabilityResult): void
  snapshot(source: SnapshotSource): CapabilitySnapshot
}
