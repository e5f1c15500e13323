import { logMetric } from "../../../core/log-metric.ts"
import { logger } from "../../../core/logger.ts"
import { captureTelemetryEvent } from "../../../features/telemetry/telemetry.ts"
import type { GatewayCore } from "../core.ts"
import { isRetryableStartupError } from "../start/start-failures.ts"
import type { Reconnect } from "../watch/reconnect.ts"
import { DeferredRestart, shouldDeferRestart } from "./deferred-restart.ts"
import { RequiredRestartScheduler } from "./required-restarts.ts"
import { GatewayRestartGovernor } from "./restart-governor.ts"

interface RestartSteps {
  isStarting(): boolean
  stop(): Promise<void>
  start(): Promise<void>
  reconnect: Reconnect
}

/**
 * Runs one restart at a time. A request during a restart joins it, one during a start is deferred, and one right after
 * a restart is dropped.
 */
export class Restarts {
  readonly #core: GatewayCore
  readonly #steps: RestartSteps
  readonly #governor: GatewayRestartGovernor
  readonly #required: RequiredRestartScheduler
  readonly #deferred = new DeferredRestart()
  #inFlight: Promise<void> | undefined
  #nextReason: string | undefined

  constructor(core: GatewayCore, steps: RestartSteps) {
    this.#core = core
    this.#steps = steps
    this.#governor = new GatewayRestartGovernor(core.timings.restartCooldown)
    this.#required = new RequiredRestartScheduler({
      waitForIdle: async () => {
        while (this.#inFlight) await this.#inFlight.catch(() => {})
      },
      getRemainingCooldownMs: () => this.#remainingCooldownMs,
      // Recovery is also off after a failure that has to be fixed first, and the restart may apply the fix.
      isWanted: () => core.autoRecovery || core.status.current.state === "error",
      restart: reason => this.restart(reason),
    })
  }

  async restart(reason?: string): Promise<void> {
    this.#nextReason ??= reason
    const { autoRecovery, status, epoch } = this.#core
    // A gateway that seems to come up without recovery is being stopped, which this restart has to undo.
    if (autoRecovery && this.isComingUp) {
      this.#deferred.mark("restart", this.#context)
      return
    }
    if (this.#inFlight) {
      logger.debug("Gateway restart already in progress, joining existing request")
      const requestEpoch = epoch.getCurrentEpoch()
      await this.#inFlight
      // If a stop had already ended the other restart when this one was requested, nothing was started.
      const wasStopped = !this.#core.autoRecovery && epoch.getCurrentEpoch() === requestEpoch
      return wasStopped ? this.restart(reason) : undefined
    }
    const restartReason = this.#nextReason ?? "direct"
    this.#nextReason = undefined
    const isRunning = autoRecovery && status.current.state === "running"
    if (isRunning && this.#isTooSoon(restartReason)) return

    this.#inFlight = this.#run(restartReason)
    try {
      await this.#inFlight
    } finally {
      this.#inFlight = undefined
      this.flushDeferred("restart:finally", "deferred_restart_finally")
    }
  }

  flushDeferred(source: string, reason: string) {
    this.#deferred.flush(source, this.#context, () => {
      this.restart(reason).catch(error => logger.warn("Deferred Gateway restart failed:", error))
    })
  }

  scheduleRequired(reason: string) {
    this.#required.schedule(reason)
  }

  /** To be called when the gateway has restarted in place, and the application has found its process again. */
  recordCompleted() {
    this.#deferred.recordCompleted()
  }

  cancelDeferred() {
    this.#deferred.reset()
  }

  /** Whether the gateway is starting or reconnecting. */
  get isComingUp() {
    return shouldDeferRestart(this.#context)
  }

  get isInProgress() {
    return this.#inFlight !== undefined
  }

  /**
   * Whether it is uncertain which runs will continue: while the gateway starts or loads, and right after a restart,
   * when interrupted runs resume little by little.
   */
  get isSettling() {
    if (this.isInProgress) return true
    const { autoRecovery, status } = this.#core
    const isLoading = status.current.state === "running" && !status.current.gatewayReady
    const isSettled = !this.isComingUp && !isLoading && this.#remainingCooldownMs === 0
    return autoRecovery && !isSettled
  }

  /** Whether the gateway was stopped, by the user or by a failure that has to be fixed first. */
  get isStopped() {
    return !this.#core.autoRecovery && !this.#inFlight
  }

  get #remainingCooldownMs() {
    return this.#governor.getRemainingCooldownMs(Date.now())
  }

  get #context() {
    const { status, autoRecovery } = this.#core
    return {
      state: status.current.state,
      startLock: this.#steps.isStarting(),
      shouldReconnect: autoRecovery,
    }
  }

  #isTooSoon(restartReason: string) {
    const decision = this.#governor.decide(Date.now())
    if (decision.allow) return false
    const { reason, retryAfterMs } = decision
    logger.warn(
      `[gateway-restart-governor] restart suppressed reason=${reason} restartReason=${restartReason} retryAfterMs=${retryAfterMs} ${this.#totals}`,
    )
    const properties = {
      reason,
      restart_reason: restartReason,
      retry_after_ms: retryAfterMs,
      ...this.#metrics,
    }
    logMetric("gateway.restart.suppressed", properties)
    // The caller chooses the reason, which could contain anything, such as a path.
    const restart_reason = /^[a-z_]+$/.test(restartReason) ? restartReason : "other"
    captureTelemetryEvent("gateway_restart_suppressed", { ...properties, restart_reason })
    return true
  }

  async #run(reason: string) {
    const pidBefore = this.#core.status.current.pid ?? "n/a"
    logger.info(`[gateway-refresh] mode=restart requested pidBefore=${pidBefore} reason=${reason}`)
    const stopped = this.#steps.stop()
    const epoch = this.#core.epoch.getCurrentEpoch()
    await stopped
    if (epoch !== this.#core.epoch.getCurrentEpoch()) {
      logger.debug("Gateway restart ended: another stop or start came meanwhile")
      return
    }
    try {
      await this.#steps.start()
    } catch (error) {
      this.#recoverLater(error)
      throw error
    }
    this.#governor.recordExecuted(Date.now())
    this.#deferred.recordCompleted()
    logMetric("gateway.restart.executed", this.#metrics)
    captureTelemetryEvent("gateway_restart_executed", this.#metrics)
    const pidAfter = this.#core.status.current.pid ?? "n/a"
    logger.info(
      `[gateway-refresh] mode=restart result=applied pidBefore=${pidBefore} pidAfter=${pidAfter} reason=${reason} ${this.#totals}`,
    )
  }

  #recoverLater(error: unknown) {
    const retryable = isRetryableStartupError(error)
    this.#core.autoRecovery = retryable
    if (retryable) {
      logger.warn("Gateway restart: start() failed after stop(), enabling auto-reconnect recovery", error)
      this.#steps.reconnect.schedule()
    } else {
      logger.warn("Gateway restart stopped because the startup failure is deterministic", error)
    }
  }

  get #totals() {
    const { suppressed_total, executed_total, circuit_open_until } = this.#governor.getObservability()
    return `suppressed=${suppressed_total} executed=${executed_total} circuitOpenUntil=${circuit_open_until}`
  }

  get #metrics() {
    const totals = this.#governor.getObservability()
    return {
      gateway_restart_executed_total: totals.executed_total,
      gateway_restart_suppressed_total: totals.suppressed_total,
      gateway_restart_circuit_open_until: totals.circuit_open_until,
    }
  }
}
