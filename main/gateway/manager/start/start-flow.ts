import { join } from "node:path"
import { app } from "#shell"
import { logger } from "../../../core/logger.ts"
import { textOf } from "../../../core/text-of.ts"
import { loadOrCreateDeviceIdentity } from "../../protocol/device-identity.ts"
import type { GatewayCore } from "../core.ts"
import { LifecycleSupersededError } from "../lifecycle-epoch.ts"
import type { Reloads } from "../restart/reloads.ts"
import type { Restarts } from "../restart/restarts.ts"
import type { Stopping } from "../stopping.ts"
import type { Reconnect } from "../watch/reconnect.ts"
import type { Readiness } from "./readiness.ts"
import type { StartSteps } from "./start-attempts.ts"
import { GatewayStartupDeadlineError, runStartFlowWithDeadline } from "./start-deadline.ts"
import { detectWindowsProcessInitFailure, isRetryableStartupError } from "./start-failures.ts"

interface StartParts {
  readiness: Readiness
  reconnect: Reconnect
  restarts: Restarts
  reloads: Reloads
  stopping: Stopping
  /** Started with every start of the gateway, and not awaited. */
  backgroundTasks: (() => Promise<void>)[]
  /** `assertWanted` throws if a stop or a newer start has superseded the flow. */
  buildSteps(assertWanted: () => void): StartSteps
}

export class StartFlow {
  readonly #core: GatewayCore
  readonly #parts: StartParts
  #running: { epoch: number; ended: Promise<void> } | undefined

  constructor(core: GatewayCore, parts: StartParts) {
    this.#core = core
    this.#parts = parts
  }

  /** Whether a start is in progress. One that a stop has ended, and that is only winding down, doesn't count. */
  get isRunning() {
    return this.#running?.epoch === this.#core.epoch.getCurrentEpoch()
  }

  async start({ isAutoReconnect = false } = {}) {
    const { epoch, status } = this.#core
    const requestEpoch = epoch.getCurrentEpoch()
    // Waits for a stop in progress, and for the start that it has ended. Otherwise this start would be lost.
    while (this.#running || this.#parts.stopping.running) {
      if (this.isRunning) {
        logger.debug("Gateway start ignored because a start flow is already in progress")
        return
      }
      await (this.#parts.stopping.running ?? this.#running?.ended)
      if (epoch.getCurrentEpoch() !== requestEpoch) return
    }
    if (status.current.state === "running") {
      logger.debug("Gateway already running, skipping start")
      return
    }

    const ended = Promise.withResolvers<void>()
    const ownEpoch = epoch.bump("start")
    this.#running = { epoch: ownEpoch, ended: ended.promise }
    try {
      await this.#run(ownEpoch, isAutoReconnect)
    } catch (error) {
      await this.#fail(error, ownEpoch)
    } finally {
      this.#running = undefined
      ended.resolve()
      this.#parts.restarts.flushDeferred("start:finally", "deferred_start_finally")
    }
  }

  async #run(ownEpoch: number, isAutoReconnect: boolean) {
    const { epoch, status, child } = this.#core
    const { readiness, reconnect, reloads, buildSteps, backgroundTasks } = this.#parts
    logger.info(`Gateway start requested (port=${status.current.port})`)
    child.forgetSpawnSummary()
    this.#core.autoRecovery = true
    await reloads.refreshPolicy(true)
    epoch.assert(ownEpoch, "start")
    this.#loadDeviceIdentity()
    if (reconnect.cancel()) {
      logger.debug("Cleared pending reconnect timer because start was requested manually")
    }
    if (!isAutoReconnect) reconnect.resetAttempts()
    status.set({
      state: "starting",
      reconnectAttempts: reconnect.attempts,
      gatewayReady: false,
      startupErrorCode: undefined,
      startupExitCode: undefined,
    })
    readiness.reset()
    for (const task of backgroundTasks) {
      task().catch(error => logger.warn("A background task of the Gateway start failed:", error))
    }
    const assertLifecycle = (step: string) => epoch.assert(ownEpoch, step)
    const steps = buildSteps(() => assertLifecycle("start/start-process"))
    await runStartFlowWithDeadline(steps, {
      assertLifecycle,
      onTimeout: step => {
        logger.warn(`Gateway startup deadline exceeded during ${step}`)
        epoch.bump("startup-timeout")
      },
    })
  }

  async #fail(error: unknown, ownEpoch: number) {
    const { epoch, status, child } = this.#core
    const { reconnect, stopping } = this.#parts
    const isDeadline = error instanceof GatewayStartupDeadlineError
    let lastEpoch = ownEpoch
    if (isDeadline) {
      const stopped = stopping.stop()
      lastEpoch = epoch.getCurrentEpoch()
      await stopped
    }
    // A concurrent stop can also make the current step fail with an error of its own.
    if (error instanceof LifecycleSupersededError || epoch.getCurrentEpoch() !== lastEpoch) {
      logger.debug(textOf(error))
      return
    }
    logger.error(
      `Gateway start failed (port=${status.current.port}, reconnectAttempts=${reconnect.attempts}, spawn=${child.spawnSummary ?? "n/a"})`,
      error,
    )
    const windowsFailure = detectWindowsProcessInitFailure(error)
    if (windowsFailure || isDeadline) {
      this.#core.autoRecovery = false
      reconnect.cancel()
    }
    status.set({
      state: "error",
      error: textOf(error),
      startupErrorCode: windowsFailure?.code,
      startupExitCode: windowsFailure?.exitCode,
    })
    if (this.#core.autoRecovery && isRetryableStartupError(error)) {
      logger.warn("Gateway start failed; scheduling auto-reconnect recovery")
      reconnect.schedule(error)
    }
    throw error
  }

  #loadDeviceIdentity() {
    if (this.#core.deviceIdentity) return
    try {
      const path = join(app.getPath("userData"), "tessro-device-identity.json")
      this.#core.deviceIdentity = loadOrCreateDeviceIdentity(path)
      logger.debug(`Device identity loaded (deviceId=${this.#core.deviceIdentity.deviceId})`)
    } catch (error) {
      logger.warn("Failed to load device identity, scopes will be limited:", error)
    }
  }
}
