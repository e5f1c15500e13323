import { logger } from "../../../core/logger.ts"
import type { GatewayCore } from "../core.ts"
import { sleep } from "../sleep.ts"
import type { ChangeRestarts } from "./change-restarts.ts"
import { Debounce } from "./debounce.ts"
import { defaultReloadPolicy, readReloadPolicy } from "./reload-policy.ts"
import type { Restarts } from "./restarts.ts"

/** Makes the gateway read its changed configuration: with a signal where possible, otherwise with a restart. */
export class Reloads {
  readonly #core: GatewayCore
  readonly #restarts: Restarts
  readonly #changes: ChangeRestarts
  readonly #debounce = new Debounce()
  #policy = defaultReloadPolicy
  #policyReadAt = 0
  #policyRead: Promise<void> | undefined

  constructor(core: GatewayCore, restarts: Restarts, changes: ChangeRestarts) {
    this.#core = core
    this.#restarts = restarts
    this.#changes = changes
  }

  async refreshPolicy(force = false) {
    if (!force && Date.now() - this.#policyReadAt < this.#core.timings.reloadPolicyAge) return
    this.#policyRead ??= readReloadPolicy().then(policy => {
      this.#policy = policy
      this.#policyReadAt = Date.now()
      this.#policyRead = undefined
    })
    await this.#policyRead
  }

  async reload() {
    await this.refreshPolicy()
    const { mode } = this.#policy
    if (mode === "off" || mode === "restart") {
      logger.info(`[gateway-refresh] mode=reload result=policy_forced_restart policy=${mode}`)
      return this.#changes.restart(`reload_policy_${mode}`)
    }
    if (this.#restarts.isComingUp) {
      // A gateway that is starting may have read the old configuration, so a restart has to follow. After a stop none
      // is needed: the next start reads the new one.
      this.#changes.deferWhileBusy("reload_during_start")
      return
    }

    const { status, child, platform, timings } = this.#core
    const { state, connectedAt } = status.current
    const pid = child.pid
    logger.info(`[gateway-refresh] mode=reload requested pid=${pid ?? "n/a"} state=${state}`)
    if (!pid || state !== "running") {
      return this.#restartInstead(
        "not_running",
        "Gateway reload requested while not running; falling back to restart",
      )
    }
    const connectedForMs = connectedAt ? Date.now() - connectedAt : Number.POSITIVE_INFINITY
    // Negative if the clock was set back, which mustn't block changes for hours.
    if (connectedForMs >= 0 && connectedForMs < timings.reloadMinConnectionAge) {
      logger.info(
        `[gateway-refresh] mode=reload result=skipped_recent_connect connectedForMs=${connectedForMs} pid=${pid}`,
      )
      logger.info(`Gateway connected ${connectedForMs}ms ago, skipping reload signal`)
      return
    }
    if (platform === "win32") return this.#restartInstead("windows")
    try {
      process.kill(pid, "SIGUSR1")
    } catch (error) {
      return this.#restartInstead(
        "signal_error",
        "Gateway reload signal failed, falling back to restart:",
        error,
      )
    }
    logger.info(`Sent SIGUSR1 to Gateway for config reload (pid=${pid})`)
    await sleep(timings.reloadSettle)
    // In these cases the next start reads the new configuration.
    const stoppedByUser = status.current.state === "stopped" && !this.#core.autoRecovery
    if (stoppedByUser || this.#restarts.isInProgress) return
    if (status.current.state !== "running" || !child.pid) {
      return this.#restartInstead(
        "post_signal_unhealthy",
        "Gateway did not stay running after reload signal, falling back to restart",
      )
    }
    logger.info(
      `[gateway-refresh] mode=reload result=applied_in_place pidBefore=${pid} pidAfter=${child.pid}`,
    )
  }

  /** Without a delay, the gateway's own policy decides how long to wait for further changes. */
  debounced(delay?: number) {
    this.refreshPolicy().catch(error => logger.warn("Gateway reload policy could not be read:", error))
    const { mode, debounceMs } = this.#policy
    const delayMs = delay ?? debounceMs
    if (mode === "off" || mode === "restart") {
      logger.debug(
        `Gateway reload policy=${mode}; routing debouncedReload to debouncedRestart (${delayMs}ms)`,
      )
      this.#changes.debounced(delayMs)
      return
    }
    logger.debug(`Gateway reload debounced (will fire in ${delayMs}ms)`)
    this.#debounce.schedule(delayMs, () => {
      this.reload().catch(error => logger.warn("Debounced Gateway reload failed:", error))
    })
  }

  cancelDebounced() {
    this.#debounce.cancel()
  }

  #restartInstead(cause: string, ...explanation: [message?: string, error?: unknown]) {
    logger.warn(`[gateway-refresh] mode=reload result=fallback_restart cause=${cause}`)
    const [message, ...error] = explanation
    if (message) logger.warn(message, ...error)
    return this.#changes.restart(`reload_fallback_${cause}`)
  }
}
