interface QuietWaitOptions {
  isBusy(): boolean
  /** Nobody may have worked for this long. */
  quietMs: number
  /** Then it goes on all the same. */
  limitMs: number
}

const looksWhileQuiet = 8

/** Holds one thing back while agents work. Whoever asks for it again joins, and the wait gets no longer by it. */
export class QuietWait {
  readonly #options: QuietWaitOptions
  #looking: NodeJS.Timeout | undefined
  #limit: NodeJS.Timeout | undefined

  constructor(options: QuietWaitOptions) {
    this.#options = options
  }

  /** False when there is nothing to wait for: then `proceed` is never called. */
  begin(proceed: () => void): boolean {
    if (this.#looking) return true
    const { isBusy, quietMs, limitMs } = this.#options
    if (!isBusy()) return false
    const end = () => {
      this.forget()
      proceed()
    }
    let quietLooks = 0
    this.#looking = setInterval(() => {
      quietLooks = isBusy() ? 0 : quietLooks + 1
      if (quietLooks > looksWhileQuiet) end()
    }, quietMs / looksWhileQuiet)
    this.#limit = setTimeout(end, limitMs)
    return true
  }

  forget() {
    clearInterval(this.#looking)
    clearTimeout(this.#limit)
    this.#looking = undefined
  }
}
