/** Checks periodically whether the connection is still open. */
export class HealthCheck {
  readonly #check: () => void
  readonly #intervalMs: number
  #timer: NodeJS.Timeout | undefined

  constructor(check: () => void, intervalMs: number) {
    this.#check = check
    this.#intervalMs = intervalMs
  }

  start() {
    // Without this, a second start would leave the former interval running with no handle left to
    // clear it.
    this.stop()
    this.#timer = setInterval(this.#check, this.#intervalMs)
  }

  stop() {
    clearInterval(this.#timer)
  }
}
