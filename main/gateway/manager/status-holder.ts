import type { GatewayState, GatewayStatus } from "../../../common/gateway-status.ts"
import { logger } from "../../core/logger.ts"

interface StatusHooks {
  emitStatus(status: GatewayStatus): void
  /** Called after the listeners have received the new status. */
  onTransition(from: GatewayState, to: GatewayState): void
}

/** A field that is set to undefined is removed from the status. */
export type StatusPatch = { [Key in keyof GatewayStatus]?: GatewayStatus[Key] | undefined }

export class GatewayStatusHolder {
  #status: GatewayStatus
  readonly #hooks: StatusHooks

  constructor(port: number, hooks: StatusHooks) {
    this.#status = { state: "stopped", port }
    this.#hooks = hooks
  }

  get current(): Readonly<GatewayStatus> {
    return this.#status
  }

  set(patch: StatusPatch) {
    const old = this.#status
    const merged = Object.entries({ ...old, ...patch }).filter(([, value]) => value !== undefined)
    const status = Object.fromEntries(merged) as unknown as GatewayStatus
    if (status.state === "running" && status.connectedAt) status.uptime = Date.now() - status.connectedAt
    this.#status = status
    this.#hooks.emitStatus({ ...status })
    if (status.state === old.state) return
    logger.debug(`Gateway state changed: ${old.state} -> ${status.state}`)
    this.#hooks.onTransition(old.state, status.state)
  }
}
