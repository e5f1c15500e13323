import { logger } from "../../../core/logger.ts"
import type { GatewayCore } from "../core.ts"
import { isRetryableStartupError } from "../start/start-failures.ts"
import type { Reconnect } from "../watch/reconnect.ts"
import { Debounce } from "./debounce.ts"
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
  readonly #debounce = new Debounce()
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
      getRemainingCooldownMs: () => this.#governor.getRemainingCooldownMs(Date.now()),
      // Recovery is also off after a failure that somebody has to mend first: the restart may be how it is mended.
      isWanted: () => core.autoRecovery || core.status.current.state === "error",
      restart: reason => this.restart(reason),
    })
  }

  async restart(reason?: string): Promise<void> {
    this.#nextReason ??= reason
    const { autoRecovery, status, epoch } = this.#core
    // Without recovery it is a stop that settles here, and this restart is to undo it.
    if (autoRecovery && this.deferIfUnsettled("restart")) return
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

  /** Keeps the request for later while the gateway starts or reconnects. */
  deferIfUnsettled(source: string) {
    if (!shouldDeferRestart(this.#context)) return false
    this.#deferred.mark(source, this.#context)
    return true
  }

  flushDeferred(source: string, reason: string) {
    this.#deferred.flush(source, this.#context, () => {
      this.restart(reason).catch(error => logger.warn("Deferred Gateway restart failed:", error))
    })
  }

  debounced(delayMs = this.#core.timings.restartDebounce) {
    logger.debug(`Gateway restart debounced (will fire in ${delayMs}ms)`)
    this.#debounce.schedule(delayMs, () => {
      this.restart("debounced_restart").catch(error =>
        logger.warn("Debounced Gateway restart failed:", error),
      )
    })
  }

  scheduleRequired(reason: string) {
    this.#required.schedule(reason)
  }

  /** The application's own child was found again after the gateway restarted in place. */
  recordCompleted() {
    this.#deferred.recordCompleted()
  }

  cancelDebounced() {
    this.#debounce.cancel()
  }

  forgetDeferred() {
    this.#deferred.reset()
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
    logger.info("[metric] gateway.restart.suppressed", {
      reason,
      restart_reason: restartReason,
      retry_after_ms: retryAfterMs,
      ...this.#metrics,
    })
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
    logger.info("[metric] gateway.restart.executed", this.#metrics)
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
