import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { callGateway } from "./call-gateway.ts"
import type { GatewayCore } from "./core.ts"

const isUnsupportedShutdownError = (error: unknown) => /unknown method:\s*shutdown/i.test(messageOf(error))

/** Stops the gateway and everything that waits for it. */
export class Stopping {
  readonly #core: GatewayCore
  readonly #cancelTimers: () => void
  #running: Promise<void> | undefined
  /** Undefined until a gateway has responded to the first shutdown request. */
  #shutdownSupported: boolean | undefined

  constructor(core: GatewayCore, cancelTimers: () => void) {
    this.#core = core
    this.#cancelTimers = cancelTimers
  }

  /** The stop in progress, or undefined. Never rejects. */
  get running() {
    return this.#running
  }

  /** Joins a stop that is in progress. Once this was called, no earlier request can start a gateway. */
  stop(): Promise<void> {
    logger.info("Gateway stop requested")
    this.#core.epoch.bump("stop")
    this.#core.autoRecovery = false
    this.#cancelTimers()
    this.#running ??= this.#run()
      .catch(error => logger.warn("Gateway stop failed:", error))
      .finally(() => {
        this.#running = undefined
      })
    return this.#running
  }

  async #run() {
    const { connection, child, diagnostics, status, timings } = this.#core
    const acknowledged = await this.#requestShutdown()
    connection.invalidate()
    await child.stop(acknowledged ? timings.shutdownGrace : 0)
    connection.failPending("Gateway stopped")
    diagnostics.resetMisses()
    this.#core.supervision.clear()
    status.set({
      state: "stopped",
      error: undefined,
      pid: undefined,
      connectedAt: undefined,
      uptime: undefined,
      gatewayReady: undefined,
    })
  }

  async #requestShutdown() {
    if (!this.#core.connection.isOpen || this.#shutdownSupported === false) return false
    try {
      await callGateway(this.#core, "shutdown", undefined, this.#core.timings.shutdownRequestTimeout)
      this.#shutdownSupported = true
      return true
    } catch (error) {
      if (isUnsupportedShutdownError(error)) {
        this.#shutdownSupported = false
        logger.info('Gateway does not support "shutdown"; skipping shutdown RPC for future stops')
      } else {
        logger.warn("Failed to request shutdown for Gateway:", error)
      }
      return false
    }
  }
}
