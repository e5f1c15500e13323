/** Limits how many tasks run at the same time. */
export class Semaphore {
  #free: number
  #waiting: (() => void)[] = []

  constructor(limit: number) {
    this.#free = limit
  }

  async run(task: () => Promise<void>): Promise<void> {
    if (this.#free) this.#free--
    else await new Promise<void>(resolve => this.#waiting.push(resolve))
    try {
      await task()
    } finally {
      const next = this.#waiting.shift()
      if (next) next()
      else this.#free++
    }
  }
}
