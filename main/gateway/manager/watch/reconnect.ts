/*
 * Starts a lost gateway again after growing delays, until it succeeds, the attempts run out or the
 * error can't be retried. Scheduling sets a single timer, whose attempt calls the start function
 * and, on a retryable failure, schedules the next one. The core's epoch and its autoRecovery flag
 * are checked again when the timer fires, since both may change during the delay.
 */
import { logMetric } from "../../../core/log-metric.ts"
import { logger } from "../../../core/logger.ts"
import { messageOf } from "../../../core/text-of.ts"
import type { GatewayCore } from "../core.ts"
import { isRetryableStartupError } from "../start/start-failures.ts"
import { decideReconnect, type ReconnectLimits, reconnectSkipReason } from "./reconnect-decision.ts"

const gaveUp = "Failed to reconnect after maximum attempts"

/** Restarts a lost gateway, with exponential backoff. */
export class Reconnect {
  readonly #core: GatewayCore
  readonly #limits: ReconnectLimits
  readonly #start: () => Promise<void>
  #timer: NodeJS.Timeout | undefined
  #attempts = 0
  /**
   * The two totals feed the metric and, unlike the attempts of a series, are never reset.
   */
  #attemptsTotal = 0
  #successTotal = 0

  constructor(core: GatewayCore, limits: ReconnectLimits, start: () => Promise<void>) {
    this.#core = core
    this.#limits = limits
    this.#start = start
  }

  /** The number of attempts in the current series. */
  get attempts() {
    return this.#attempts
  }

  resetAttempts() {
    this.#attempts = 0
  }

  /** Returns whether there was an attempt to cancel. */
  cancel() {
    const wasPending = this.#timer !== undefined
    clearTimeout(this.#timer)
    // The presence of a timer means that an attempt is pending, so a stale handle would block
    // later scheduling.
    this.#timer = undefined
    return wasPending
  }

  /** `failure` is the error of the last attempt, if there was one. */
  schedule(failure?: unknown) {
    const decision = decideReconnect({
      shouldReconnect: this.#core.autoRecovery,
      hasReconnectTimer: this.#timer !== undefined,
      reconnectAttempts: this.#attempts,
      ...this.#limits,
    })
    if (decision.action === "skip") logger.debug(`Gateway reconnect skipped (${decision.reason})`)
    if (decision.action === "fail") {
      logger.error(`Gateway reconnect failed: max attempts reached (${decision.maxAttempts})`)
      this.#core.status.set({
        state: "error",
        error: failure ? `${gaveUp}: ${messageOf(failure)}` : gaveUp,
        reconnectAttempts: this.#attempts,
      })
    }
    if (decision.action !== "schedule") return

    const { nextAttempt, maxAttempts, delay } = decision
    // Counted when scheduled, so an attempt that is cancelled or skipped still uses up one of the
    // series until the count is reset.
    this.#attempts = nextAttempt
    logger.warn(`Scheduling Gateway reconnect attempt ${nextAttempt}/${maxAttempts} in ${delay}ms`)
    const scheduledEpoch = this.#core.epoch.getCurrentEpoch()
    this.#timer = setTimeout(() => {
      // Cleared before the attempt, or a failure in it would find an attempt already scheduled and
      // the series would end.
      this.#timer = undefined
      this.#attempt(scheduledEpoch, delay).catch(error => logger.warn("Gateway reconnect failed:", error))
    }, delay)
    this.#core.status.set({ state: "reconnecting", reconnectAttempts: nextAttempt })
  }

  async #attempt(scheduledEpoch: number, delayMs: number) {
    const skipReason = reconnectSkipReason({
      scheduledEpoch,
      currentEpoch: this.#core.epoch.getCurrentEpoch(),
      shouldReconnect: this.#core.autoRecovery,
    })
    if (skipReason) {
      logger.debug(`Skipping reconnect attempt: ${skipReason}`)
      return
    }
    // Noted before the start, during which the count may be reset.
    const attemptNo = this.#attempts
    this.#attemptsTotal += 1
    try {
      await this.#start()
    } catch (error) {
      logger.error("Gateway reconnection attempt failed:", error)
      this.#logMetric({ outcome: "failure", attemptNo, delayMs, error: messageOf(error) })
      if (isRetryableStartupError(error)) {
        this.schedule(error)
      } else {
        // Makes later calls of schedule skip as well, for as long as the flag stays false.
        this.#core.autoRecovery = false
        logger.warn("Gateway reconnect stopped because the startup failure is deterministic")
      }
      return
    }
    this.#successTotal += 1
    this.#logMetric({ outcome: "success", attemptNo, delayMs })
    // The next loss begins again with the shortest delay.
    this.#attempts = 0
  }

  #logMetric(details: object) {
    // The total is raised before each start, so the division is never by zero. One success in
    // three attempts gives 0.3333.
    logMetric("gateway.reconnect", {
      ...details,
      maxAttempts: this.#limits.maxAttempts,
      gateway_reconnect_success_count: this.#successTotal,
      gateway_reconnect_attempt_count: this.#attemptsTotal,
      gateway_reconnect_success_rate: Number((this.#successTotal / this.#attemptsTotal).toFixed(4)),
    })
  }
}
