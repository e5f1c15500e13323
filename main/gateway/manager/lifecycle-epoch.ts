import { logger } from "../../core/logger.ts"

export class LifecycleSupersededError extends Error {
  override readonly name = "LifecycleSupersededError"
}

/** Lets a start notice, after each step that it has awaited, that a newer start or a stop has superseded it. */
export class GatewayLifecycleController {
  #epoch = 0

  getCurrentEpoch(): number {
    return this.#epoch
  }

  bump(reason: string): number {
    this.#epoch += 1
    logger.debug(`Gateway lifecycle epoch advanced to ${this.#epoch} (${reason})`)
    return this.#epoch
  }

  assert(expectedEpoch: number, step: string): void {
    if (expectedEpoch === this.#epoch) return
    throw new LifecycleSupersededError(
      `Gateway ${step} superseded (expectedEpoch=${expectedEpoch}, currentEpoch=${this.#epoch})`,
    )
  }
}
