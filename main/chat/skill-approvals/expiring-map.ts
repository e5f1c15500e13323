/**
 * Keeps values by key until a given time in epoch milliseconds, and at most this many of them. No
 * timer runs: expired entries are removed when the map is next read or written.
 */
const maxEntries = 256

/** A map that drops each entry when it expires, and the oldest ones if there are too many. */
export class ExpiringMap<Value> {
  readonly #entries = new Map<string, { value: Value; until: number }>()

  get(key: string): Value | undefined {
    this.#prune()
    return this.#entries.get(key)?.value
  }

  set(key: string, value: Value, until: number): void {
    // Setting a known key again renews its expiry, but keeps its place in the order in which
    // surplus entries are dropped.
    this.#entries.set(key, { value, until })
    this.#prune()
  }

  delete(key: string): void {
    this.#entries.delete(key)
  }

  clear(): void {
    this.#entries.clear()
  }

  values(): Value[] {
    this.#prune()
    return [...this.#entries.values()].map(({ value }) => value)
  }

  deleteWhere(isMeant: (value: Value) => boolean): void {
    for (const [key, { value }] of this.#entries) if (isMeant(value)) this.#entries.delete(key)
  }

  #prune(): void {
    const now = Date.now()
    let surplus = this.#entries.size - maxEntries
    // A `Map` iterates in insertion order, so with 258 entries the first two go, and the others
    // only if expired.
    for (const [key, { until }] of this.#entries) {
      if (surplus-- > 0 || until <= now) this.#entries.delete(key)
    }
  }
}
