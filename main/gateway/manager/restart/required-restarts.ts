import { logger } from "../../../core/logger.ts"
import { sleep } from "../sleep.ts"

interface RequiredRestartOptions {
  /** Resolves when no restart is in progress. Never rejects. */
  waitForIdle(): Promise<void>
  getRemainingCooldownMs(): number
  /** Returns false once the user has stopped the gateway, which a restart would start again. */
  isWanted(): boolean
  restart(reason: string): Promise<void>
}

/** Restarts that must happen. Several requests lead to one restart, with the last reason. */
export class RequiredRestartScheduler {
  readonly #options: RequiredRestartOptions
  #pendingReason: string | undefined
  #draining = false

  constructor(options: RequiredRestartOptions) {
    this.#options = options
  }

  schedule(reason: string) {
    const action = this.#draining || this.#pendingReason !== undefined ? "coalesced" : "scheduled"
    this.#pendingReason = reason
    logger.info(`[gateway-required-restart] action=${action} reason=${reason}`)
    if (this.#draining) return
    this.#draining = true
    this.#drain().catch(error => logger.warn("[gateway-required-restart] action=failed", error))
  }

  async #drain() {
    while (this.#pendingReason !== undefined) {
      await this.#waitForCooldown()
      const reason = this.#pendingReason
      this.#pendingReason = undefined
      if (!this.#options.isWanted()) {
        logger.info(`[gateway-required-restart] action=dropped reason=${reason}`)
        continue
      }
      logger.info(`[gateway-required-restart] action=executing reason=${reason}`)
      try {
        await this.#options.restart(reason)
      } catch (error) {
        logger.warn("[gateway-required-restart] action=failed", error)
      }
    }
    this.#draining = false
  }

  async #waitForCooldown() {
    const { waitForIdle, getRemainingCooldownMs } = this.#options
    await waitForIdle()
    for (let rest = getRemainingCooldownMs(); rest > 0; rest = getRemainingCooldownMs()) {
      await sleep(rest)
      await waitForIdle()
    }
  }
}
