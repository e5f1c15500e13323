interface QuietWaitOptions {
  isBusy(): boolean
  /** Milliseconds without work after which the wait ends. */
  quietMs: number
  /** Milliseconds after which the wait ends even if there is still work. */
  limitMs: number
}

const looksWhileQuiet = 8

/** Delays one action while agents work. Further requests for it join the wait and don't prolong it. */
export class QuietWait {
  readonly #options: QuietWaitOptions
  #looking: NodeJS.Timeout | undefined
  #limit: NodeJS.Timeout | undefined

  constructor(options: QuietWaitOptions) {
    this.#options = options
  }

  /** Returns false if there is nothing to wait for, and then never calls `proceed`. */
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
