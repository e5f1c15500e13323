import { logger } from "../../../core/logger.ts"
import { callGateway } from "../call-gateway.ts"
import type { GatewayCore } from "../core.ts"

/**
 * Notices when the gateway's subsystems are ready: by the gateway's own event or, if that was lost, by a probe. Until
 * then an unresponsive gateway gets a grace period, since it may still be loading.
 */
export class Readiness {
  readonly #core: GatewayCore
  readonly #onReady: () => void
  #fallbackTimer: NodeJS.Timeout | undefined
  #fallbackAttempt = 0
  #graceTimer: NodeJS.Timeout | undefined

  constructor(core: GatewayCore, onReady: () => void) {
    this.#core = core
    this.#onReady = onReady
  }

  get #isAwaited() {
    const { state, gatewayReady } = this.#core.status.current
    return state === "running" && gatewayReady !== true
  }

  eventReceived() {
    this.reset()
    if (this.#isAwaited) {
      logger.info("Gateway subsystems ready (event received)")
      this.#core.status.set({ gatewayReady: true })
    }
    this.#onReady()
  }

  reset() {
    clearTimeout(this.#fallbackTimer)
    this.#fallbackAttempt = 0
    this.endGrace()
  }

  scheduleFallback() {
    if (!this.#isAwaited) return
    clearTimeout(this.#fallbackTimer)
    const delays = this.#core.timings.readyFallbackDelays
    const delay = delays[this.#fallbackAttempt] ?? delays.at(-1)
    this.#fallbackAttempt += 1
    this.#fallbackTimer = setTimeout(() => {
      this.#probe().catch(error => logger.warn("Gateway ready fallback failed:", error))
    }, delay)
  }

  async #probe() {
    if (!this.#isAwaited) return
    logger.info("Gateway ready fallback triggered; probing RPC router before marking ready")
    try {
      await callGateway(this.#core, "system-presence", {}, this.#core.timings.readyFallbackTimeout)
    } catch (error) {
      logger.warn(
        "Gateway ready fallback RPC router probe failed; waiting for gateway.ready event or heartbeat recovery:",
        error,
      )
      this.scheduleFallback()
      return
    }
    if (!this.#isAwaited) return
    logger.info("Gateway ready fallback RPC router probe succeeded")
    this.reset()
    this.#core.status.set({ gatewayReady: true })
    this.#onReady()
  }

  /**
   * Returns the milliseconds for which a gateway that isn't ready yet may remain unresponsive before it counts as hung.
   */
  getRemainingGrace(now = Date.now()) {
    const { gatewayReady, connectedAt } = this.#core.status.current
    if (gatewayReady || !connectedAt) return 0
    return Math.max(0, this.#core.timings.initialReadyGrace - (now - connectedAt))
  }

  /** Calls `recover` after the grace period. Any response of the gateway cancels that. */
  recoverAfterGrace(delay: number, recover: () => void) {
    this.#graceTimer ??= setTimeout(() => {
      this.#graceTimer = undefined
      if (this.#core.autoRecovery && this.#isAwaited) recover()
    }, delay)
  }

  endGrace() {
    clearTimeout(this.#graceTimer)
    this.#graceTimer = undefined
  }
}
