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

/** One restart at a time: others join it, wait for the end of a start, or come too soon after the last one. */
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
      // Recovery is also off after a failure that somebody has to mend first: the restart may be how it is mended.
      isWanted: () => core.autoRecovery || core.status.current.state === "error",
      restart: reason => this.restart(reason),
    })
  }

  async restart(reason?: string): Promise<void> {
    this.#nextReason ??= reason
    const { autoRecovery, status, epoch } = this.#core
    // Without recovery it is a stop that settles here, and this restart is to undo it.
    if (autoRecovery && this.isComingUp) {
      this.#deferred.mark("restart", this.#context)
      return
    }
    if (this.#inFlight) {
      logger.debug("Gateway restart already in progress, joining existing request")
      const askedAt = epoch.getCurrentEpoch()
      await this.#inFlight
      // When a stop had ended that one before this was asked for, it has started nothing.
      const wasStopped = !this.#core.autoRecovery && epoch.getCurrentEpoch() === askedAt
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

  /** The application's own child was found again after the gateway restarted in place. */
  recordCompleted() {
    this.#deferred.recordCompleted()
  }

  forgetDeferred() {
    this.#deferred.reset()
  }

  /** The gateway starts or reconnects. */
  get isComingUp() {
    return shouldDeferRestart(this.#context)
  }

  get isUnderWay() {
    return this.#inFlight !== undefined
  }

  /** Also while it loads, and right after a restart: the runs that were cut begin anew by and by. */
  get isSettling() {
    if (this.isUnderWay) return true
    const { autoRecovery, status } = this.#core
    const isLoading = status.current.state === "running" && !status.current.gatewayReady
    const isSettled = !this.isComingUp && !isLoading && this.#remainingCooldownMs === 0
    return autoRecovery && !isSettled
  }

  /** By the user, or after a failure that somebody has to mend first. */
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
    // Whoever asks for a restart chooses the text, and it could hold anything.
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
