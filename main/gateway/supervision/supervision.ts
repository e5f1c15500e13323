import type { CoreProbe } from "../../../common/gateway-health.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { logger } from "../../core/logger.ts"
import {
  type Capability,
  type CapabilityResult,
  GatewayCapabilityMonitor,
  type SnapshotSource,
} from "./capabilities.ts"
import { RunActivityTracker } from "./run-activity.ts"
import { type IsolationTimings, type LocalEnd, RunIsolationSupervisor } from "./run-isolation.ts"

interface GatewayActions {
  rpc(method: string, params: unknown, timeoutMs: number): Promise<unknown>
  /** Resolves with true if a new socket to the same gateway is open. */
  reconnect(): Promise<boolean>
  scheduleRestart(reason: string): void
  emitEvent(event: RuntimeEvent): void
}

interface SupervisionTimings extends IsolationTimings {
  runSweepInterval: number
}

const callTimeoutMs = 10_000

/** Watches the agent runs in the gateway, and what the gateway's subsystems report about themselves. */
export class GatewaySupervision {
  readonly #capabilities = new GatewayCapabilityMonitor()
  readonly #activity = new RunActivityTracker()
  readonly #isolation: RunIsolationSupervisor
  readonly #sweepInterval: number
  #sweepTimer: NodeJS.Timeout | undefined
  /**
   * The number of active runs as reported by the gateway: at each start and end of a run, and on each new connection.
   */
  #reportedRuns = 0

  constructor(gateway: GatewayActions, timings: SupervisionTimings) {
    this.#sweepInterval = timings.runSweepInterval
    this.#isolation = new RunIsolationSupervisor(
      {
        recoverRun(sessionKey, runId) {
          logger.warn(`[gateway-run-isolation] Recovering stalled run ${runId} in session ${sessionKey}`)
          const params = { sessionKey, runId, reason: "no_effective_progress" }
          return gateway.rpc("chat.recover", params, callTimeoutMs)
        },
        abortRun(sessionKey, runId) {
          logger.warn(`[gateway-run-isolation] Cancelling stalled run ${runId} in session ${sessionKey}`)
          return gateway.rpc("chat.abort", { sessionKey, runId }, callTimeoutMs)
        },
        reconnectGateway: () => gateway.reconnect(),
        onReconnectFailed(runId) {
          logger.warn(
            `[gateway-run-isolation] Transport reconnect failed for run ${runId}; scheduling process restart`,
          )
          gateway.scheduleRestart("gateway_run_recovery_transport_failed")
        },
        onEnd: end => gateway.emitEvent(localEndEvent(end)),
      },
      timings,
    )
  }

  /** Restarts the watch. To be called after every completed handshake. */
  start() {
    clearInterval(this.#sweepTimer)
    this.#isolation.clear()
    this.#sweepTimer = setInterval(() => {
      this.#isolation
        .sweep(performance.now())
        .catch(error => logger.warn("[gateway-run-isolation] Failed to recover or abort stalled run:", error))
    }, this.#sweepInterval)
  }

  recordEvent(event: RuntimeEvent) {
    this.#activity.record(event, Date.now())
    // This clock stands still while the machine sleeps, so that no run counts as stalled afterwards.
    this.#isolation.record(event, performance.now())
  }

  /** Reports every watched run as ended, since nobody else will, and stops the watch. */
  interruptAll() {
    clearInterval(this.#sweepTimer)
    this.#isolation.interruptAll()
  }

  /**
   * Stops the watch and forgets the active runs. Those that have ended aren't watched again, even if more events
   * arrive.
   */
  clear() {
    clearInterval(this.#sweepTimer)
    this.#isolation.clear()
    this.#activity.clear()
  }

  activeRuns() {
    return this.#activity.snapshot(Date.now()).activeRuns
  }

  /** Whether any run is active. Includes runs that began before this connection and have emitted nothing since. */
  get hasActiveRuns() {
    return this.#reportedRuns > 0 || this.activeRuns().length > 0
  }

  recordProbe(probe: CoreProbe) {
    this.#capabilities.recordProbe(probe)
  }

  recordCapability(capability: Capability, result: CapabilityResult) {
    if (capability === "brantlixHealth" && "payload" in result && isPlainObject(result.payload)) {
      this.#reportedRuns = Number(result.payload.activeRuns) || 0
    }
    this.#capabilities.record(capability, result)
  }

  snapshot(source: SnapshotSource) {
    return this.#capabilities.snapshot(source, this.#activity.snapshot(Date.now()))
  }
}

const localEndEvent = ({ runId, sessionKey, reason, partialOutput }: LocalEnd): RuntimeEvent => ({
  type: "run.ended",
  runId,
  sessionKey,
  status: "aborted",
  error:
    reason === "run_recovery_failed"
      ? "Gateway run recovery failed after reconnect"
      : "Gateway run terminated locally after recovery timeout",
  stopReason: reason,
  recoveryReason: reason,
  canContinue: true,
  ...(partialOutput && { partialOutput }),
})
