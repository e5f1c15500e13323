/** Looks again and again whether the connection still stands. */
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
