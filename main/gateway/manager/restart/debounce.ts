/** Runs only the last of several calls in quick succession, after its delay. */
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
