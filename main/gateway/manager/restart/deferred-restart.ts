import type { GatewayState } from "../../../../common/gateway-status.ts"
import { logger } from "../../../core/logger.ts"

export interface RestartContext {
  state: GatewayState
  /** Whether a start is in progress. */
  startLock: boolean
}

export const shouldDeferRestart = ({ state, startLock }: RestartContext) =>
  startLock || state === "starting" || state === "reconnecting"

interface PendingRestart extends RestartContext {
  hasPendingRestart: boolean
  shouldReconnect: boolean
}

export function decidePendingRestart(pending: PendingRestart) {
  if (!pending.hasPendingRestart) return "none"
  if (shouldDeferRestart(pending)) return "wait"
  return pending.shouldReconnect ? "execute" : "drop"
}

/** Stores the one restart that was requested while the gateway was starting or reconnecting. */
export class DeferredRestart {
  #requestedAt: number | undefined
  #lastCompletedAt = 0

  mark(source: string, { state, startLock }: RestartContext) {
    if (this.#requestedAt === undefined) {
      this.#requestedAt = Date.now()
      logger.info(
        `Deferring Gateway restart (${source}) until startup/reconnect settles (state=${state}, startLock=${startLock})`,
      )
    } else {
      logger.debug(
        `Gateway restart already deferred; keeping pending request (${source}, state=${state}, startLock=${startLock})`,
      )
    }
  }

  recordCompleted() {
    this.#lastCompletedAt = Date.now()
  }

  reset() {
    this.#requestedAt = undefined
  }

  /** Runs the stored restart, unless it has to wait longer or is no longer needed. */
  flush(source: string, context: RestartContext & { shouldReconnect: boolean }, restart: () => void) {
    const { state, startLock, shouldReconnect } = context
    const requested = this.#requestedAt
    const decision = decidePendingRestart({ ...context, hasPendingRestart: requested !== undefined })
    if (decision === "none" || requested === undefined) return
    if (decision === "wait") {
      logger.debug(
        `Deferred Gateway restart still waiting (${source}, state=${state}, startLock=${startLock})`,
      )
      return
    }
    this.reset()
    if (decision === "drop") {
      logger.info(
        `Dropping deferred Gateway restart (${source}) because lifecycle already recovered (state=${state}, shouldReconnect=${shouldReconnect})`,
      )
    } else if (this.#lastCompletedAt >= requested) {
      logger.info(
        `Dropping deferred Gateway restart (${source}): a restart already completed after the request (requested=${requested}, completed=${this.#lastCompletedAt})`,
      )
    } else {
      logger.info(`Executing deferred Gateway restart now (${source})`)
      restart()
    }
  }
}
