/*
 * Answers a heartbeat timeout by waiting longer, opening a new socket or restarting the process. A
 * timeout first passes the conditions that skip or defer it, and then a probe of the port and a
 * call over the existing connection tell a dead socket from a hung process. Since these take time,
 * the epoch, the connection's generation and the pid are noted beforehand, and the result is
 * dropped if one of them has changed. Where the gateway proves to work, the heartbeat is rearmed,
 * as it reports no second timeout otherwise.
 */
import { logger } from "../../../core/logger.ts"
import { probeGatewayChallenge } from "../../protocol/probe-challenge.ts"
import { callGateway } from "../call-gateway.ts"
import type { GatewayCore } from "../core.ts"
import type { Restarts } from "../restart/restarts.ts"
import type { Readiness } from "../start/readiness.ts"
import { reconnectWithoutRestart } from "./transport-reconnect.ts"

/**
 * Decides what a missing heartbeat means: the gateway is still loading, busy with a run, has a dead socket or hangs.
 */
export class HeartbeatRecovery {
  readonly #core: GatewayCore
  readonly #readiness: Readiness
  readonly #restarts: Restarts
  /**
   * True from the start of a probe to the end of the recovery that follows it; a further recovery
   * requested meanwhile is dropped.
   */
  #checking = false
  /**
   * Set by the first timeout that active runs defer, so that a run that never ends can't hold off
   * the recovery forever.
   */
  #runGraceUsed = false

  constructor(core: GatewayCore, readiness: Readiness, restarts: Restarts) {
    this.#core = core
    this.#readiness = readiness
    this.#restarts = restarts
  }

  /** Allows active runs to delay one more recovery. To be called at each response of the gateway. */
  restoreRunGrace() {
    this.#runGraceUsed = false
  }

  startHeartbeat() {
    const { heartbeat, timings, connection } = this.#core
    heartbeat.start({
      intervalMs: timings.heartbeatInterval,
      timeoutMs: timings.heartbeatTimeout,
      maxConsecutiveMisses: 4,
      sendPing: () => connection.ping(),
      onTimeout: misses => this.#timedOut(misses),
    })
  }

  #timedOut(misses: number) {
    const { status, diagnostics, timings, autoRecovery, child, heartbeat } = this.#core
    const { state } = status.current
    const timeout = timings.heartbeatTimeout
    diagnostics.heartbeatTimedOut(misses)
    logger.warn(
      `Gateway heartbeat: ${misses} consecutive pong misses (timeout=${timeout}ms, pid=${child.pid ?? "unknown"}, state=${state}, autoReconnect=${autoRecovery}).`,
    )
    if (!autoRecovery || state !== "running") {
      logger.warn("Gateway heartbeat recovery skipped (lifecycle is not in auto-recoverable running state)")
      return
    }
    const grace = this.#readiness.getRemainingGrace()
    if (grace > 0) {
      logger.warn(
        `Gateway heartbeat recovery deferred while waiting for initial gateway.ready (retryAfterMs=${grace})`,
      )
      // The heartbeat isn't rearmed here, so it stays silent after this timeout until a response
      // comes; the callback takes over the recovery once the grace has passed.
      this.#readiness.recoverAfterGrace(grace, () => this.#recover("initial_ready_heartbeat_grace_expired"))
      return
    }
    const runs = this.#core.supervision.activeRuns()
    if (runs.length > 0 && !this.#runGraceUsed) {
      this.#runGraceUsed = true
      const phases = [...new Set(runs.map(run => run.phase))].join(",")
      const longest = Math.max(...runs.map(run => run.durationMs))
      const idlest = Math.max(...runs.map(run => Date.now() - run.updatedAt))
      logger.warn(
        `Gateway heartbeat recovery deferred once for active Runs (active=${runs.length}, phases=${phases}, maxDurationMs=${longest}, maxIdleMs=${idlest}, misses=${misses}, timeout=${timeout}ms)`,
      )
      // Starts a new count. With the default interval of 60 seconds, the next timeout comes five
      // minutes later at the earliest: one tick for the first ping and four for the misses.
      heartbeat.rearm()
      return
    }
    this.#recover(
      runs.length > 0 ? "heartbeat_unresponsive_after_active_run_grace" : "heartbeat_unresponsive",
    )
  }

  #recover(reason: string) {
    if (this.#checking) return
    this.#checking = true
    this.#checkAndRecover(reason)
      .catch(error => {
        // Also catches a failed restart. Rearming lets another series of misses trigger a new
        // recovery.
        logger.warn("Gateway heartbeat evidence check failed", error)
        this.#core.heartbeat.rearm()
      })
      .finally(() => {
        this.#checking = false
      })
  }

  async #checkAndRecover(reason: string) {
    const { epoch, connection, child, heartbeat, supervision } = this.#core
    // These three must be read before the first await, or a change during the probe would go
    // unnoticed.
    const epochBefore = epoch.getCurrentEpoch()
    const { generation } = connection
    const { pid } = child
    const { readinessOk, rpcOk } = await this.#probeResponsiveness()
    // Whether somebody has stopped or started the gateway in the meantime, which takes precedence.
    const isSuperseded = () => epochBefore !== epoch.getCurrentEpoch()
    if (isSuperseded() || generation !== connection.generation || pid !== child.pid) return

    // Only if both fail is the process taken as hung. If the port answers but the call fails, the
    // socket is to blame; if the call succeeds, the heartbeat just goes on, whatever the port
    // probe says.
    if (!readinessOk && !rpcOk) {
      supervision.interruptAll()
      logger.warn("Gateway heartbeat recovery: confirmed unresponsive; restarting process")
      return this.#restarts.restart(reason)
    }
    if (!rpcOk && !(await reconnectWithoutRestart(this.#core, this.#readiness))) {
      // Compares the epoch alone, since the reconnection itself replaces the connection.
      if (isSuperseded()) return
      logger.warn("Gateway heartbeat recovery: transport reconnect failed; restarting process")
      return this.#restarts.restart(reason)
    }
    heartbeat.rearm()
  }

  /**
   * Checks whether the gateway accepts connections and responds to calls. Only the application's own process can prove
   * that it works: an unresponsive gateway of somebody else is always replaced.
   */
  async #probeResponsiveness() {
    const { child, status, timings } = this.#core
    if (!child.pid) return { readinessOk: false, rpcOk: false }
    const timeoutMs = timings.heartbeatEvidenceTimeout
    // Both run at the same time, so the evidence takes about one timeout, not two. A rejected call
    // becomes false here, as it is evidence and not a failure of the check.
    const [readinessOk, rpcOk] = await Promise.all([
      probeGatewayChallenge(status.current.port, timeoutMs),
      callGateway(this.#core, "health", { probe: true }, timeoutMs).then(
        () => true,
        () => false,
      ),
    ])
    return { readinessOk, rpcOk }
  }
}
