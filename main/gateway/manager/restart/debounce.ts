/** Runs the last of several close calls, after its delay. */
export class Debounce {
  #timer: NodeJS.Timeout | undefined

  schedule(delayMs: number, run: () => void) {
    this.cancel()
    this.#timer = setTimeout(run, delayMs)
  }

  cancel() {
    clearTimeout(this.#timer)
  }
}
