/** Checks periodically whether the connection is still open. */
export class HealthCheck {
  readonly #look: () => void
  readonly #intervalMs: number
  #timer: NodeJS.Timeout | undefined

  constructor(look: () => void, intervalMs: number) {
    this.#look = look
    this.#intervalMs = intervalMs
  }

  start() {
    this.stop()
    this.#timer = setInterval(this.#look, this.#intervalMs)
  }

  stop() {
    clearInterval(this.#timer)
  }
}
