import { logger } from "../../../core/logger.ts"
import type { GatewayCore } from "../core.ts"
import { Debounce } from "./debounce.ts"
import { IdleWait } from "./idle-wait.ts"
import type { Restarts } from "./restarts.ts"

const changeReasons = new Set([
  "agent_delete",
  "api_key_provider_config",
  "api_key_sign_out",
  "wallet_recharge_refresh",
])

/** Whether a restart with this reason only makes the gateway apply a change. */
export const isForChange = (reason: string | undefined): reason is string =>
  reason !== undefined && changeReasons.has(reason)

/**
 * Restarts that make the gateway apply changed settings. They wait while an agent works, so that no reply is
 * interrupted, but no longer than `restartWaitLimit`. Any other restart applies the changes as well, and ends the wait.
 */
export class ChangeRestarts {
  readonly #core: GatewayCore
  readonly #restarts: Restarts
  readonly #debounce = new Debounce()
  readonly #wait: IdleWait
  /** The reason of the latest request for the waiting restart. */
  #reason = ""

  constructor(core: GatewayCore, restarts: Restarts) {
    this.#core = core
    this.#restarts = restarts
    this.#wait = new IdleWait({
      // While the gateway starts or restarts, nobody knows which runs will continue, so it counts as busy.
      isBusy: () =>
        restarts.isSettling ||
        (core.autoRecovery && (core.connection.isSendingMessage || core.supervision.hasActiveRuns)),
      quietMs: core.timings.restartQuiet,
      limitMs: core.timings.restartWaitLimit,
    })
  }

  /** Resolves immediately if the restart has to wait. */
  async restart(reason: string) {
    if (!this.deferWhileBusy(reason)) await this.#restarts.restart(reason)
  }

  schedule(reason: string) {
    if (!this.deferWhileBusy(reason)) this.#restarts.scheduleRequired(reason)
  }

  debounced(delayMs = this.#core.timings.restartDebounce) {
    logger.debug(`Gateway restart debounced (will fire in ${delayMs}ms)`)
    this.#debounce.schedule(delayMs, () => {
      const reason = "debounced_restart"
      if (!this.#restarts.isStopped) return this.schedule(reason)
      this.#restarts.restart(reason).catch(error => logger.warn("Debounced Gateway restart failed:", error))
    })
  }

  /** Makes the restart wait if an agent works. Otherwise returns false, and leaves the restart to the caller. */
  deferWhileBusy(reason: string) {
    this.#reason = reason
    const waits = this.#wait.start(() => {
      logger.info(`Gateway restart continues after waiting for the agents (${this.#reason})`)
      // A required restart, since the cooldown drops any other one that comes right after a restart.
      this.#restarts.scheduleRequired(this.#reason)
    })
    if (waits) logger.info(`Gateway restart waits until no agent works (${reason})`)
    return waits
  }

  cancel() {
    this.#debounce.cancel()
    this.#wait.cancel()
  }
}
