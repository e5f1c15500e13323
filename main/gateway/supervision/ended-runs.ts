const maxRuns = 2000

/** The runs that ended last. Events that still arrive for them are outdated and ignored. */
export class EndedRuns {
  readonly #ids = new Set<string>()

  has(runId: string) {
    return this.#ids.has(runId)
  }

  add(runId: string) {
    this.#ids.delete(runId)
    this.#ids.add(runId)
    if (this.#ids.size > maxRuns) this.#ids.delete(this.#ids.values().next().value!)
  }

  clear() {
    this.#ids.clear()
  }
}
