interface IdleWaitOptions {
  isBusy(): boolean
  /** Milliseconds without work after which the wait ends. */
  quietMs: number
  /** Milliseconds after which the wait ends even if there is still work. */
  limitMs: number
}

const pollsWhileIdle = 8

/** Delays one action while agents work. Further requests for it join the wait and don't prolong it. */
export class IdleWait {
  readonly #options: IdleWaitOptions
  #pollTimer: NodeJS.Timeout | undefined
  #limitTimer: NodeJS.Timeout | undefined

  constructor(options: IdleWaitOptions) {
    this.#options = options
  }

  /**
   * Returns false if there is nothing to wait for, and then never calls `proceed`. A wait in progress keeps the
   * `proceed` with which it began.
   */
  start(proceed: () => void): boolean {
    if (this.#pollTimer) return true
    const { isBusy, quietMs, limitMs } = this.#options
    if (!isBusy()) return false
    const end = () => {
      this.cancel()
      proceed()
    }
    let idlePolls = 0
    this.#pollTimer = setInterval(() => {
      idlePolls = isBusy() ? 0 : idlePolls + 1
      if (idlePolls > pollsWhileIdle) end()
    }, quietMs / pollsWhileIdle)
    this.#limitTimer = setTimeout(end, limitMs)
    return true
  }

  cancel() {
    clearInterval(this.#pollTimer)
    clearTimeout(this.#limitTimer)
    this.#pollTimer = undefined
  }
}
