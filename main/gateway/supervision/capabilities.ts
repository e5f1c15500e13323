import type {
  CapabilitySnapshot,
  CapabilityState,
  CoreProbe,
  GatewayDiagnostics,
  GatewayHealthSummary,
  RunActivitySnapshot,
} from "../../../common/gateway-health.ts"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import { messageOf } from "../../core/text-of.ts"

export type Capability = "brantlixHealth" | "brantlixStatus" | "presence" | "channels" | "memory"

export type CapabilityResult =
  { payload: unknown; durationMs?: number } | { error: unknown; durationMs: number }

export interface SnapshotSource {
  status: GatewayStatus
  transportConnected: boolean
  diagnostics: GatewayDiagnostics
  summary?: GatewayHealthSummary
}

/** Stores what the gateway last reported about its subsystems, also across its restarts. */
export class GatewayCapabilityMonitor {
  readonly #states: Record<Capability, CapabilityState> = {
    brantlixHealth: { state: "unknown" },
    brantlixStatus: { state: "unknown" },
    presence: { state: "unknown" },
    channels: { state: "unknown" },
    memory: { state: "unknown" },
  }
  #lastProbe: CoreProbe | undefined

  recordProbe(probe: CoreProbe) {
    this.#lastProbe = probe
  }

  record(capability: Capability, result: CapabilityResult) {
    const { durationMs } = result
    const timing = { checkedAt: Date.now(), ...(durationMs !== undefined && { durationMs }) }
    this.#states[capability] =
      "error" in result
        ? { state: "degraded", error: messageOf(result.error), ...timing }
        : { state: "healthy", payload: result.payload, ...timing }
  }

  snapshot(source: SnapshotSource, runActivity: RunActivitySnapshot): CapabilitySnapshot {
    const { status, transportConnected, diagnostics, summary } = source
    const lastProbe = this.#lastProbe
    return {
      core: {
        process: status.state,
        transport: transportConnected ? "connected" : "disconnected",
        rpcRouter: routerState(status, lastProbe),
        ...(lastProbe && { lastProbe }),
      },
      ...this.#states,
      diagnostics,
      runActivity,
      ...(summary && { summary }),
    }
  }
}

function routerState({ gatewayReady }: GatewayStatus, lastProbe: CoreProbe | undefined) {
  if (lastProbe?.ok === false) return "blocked"
  return gatewayReady || lastProbe ? "ready" : "unknown"
}
