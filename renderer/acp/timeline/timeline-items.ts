type Changes<Item> = ReadonlyMap<string, Item | undefined>

const none: Changes<never> = new Map()
const maxRecentChanges = 30

/**
 * A timeline's items by id, immutable: each word that arrives makes a new object. So recent changes are in a small map,
 * and the thousands of other items are copied only once in a while.
 */
export class TimelineItems<Item> {
  readonly #settled: Changes<Item>
  readonly #recent: Changes<Item>

  constructor(settled: Changes<Item> = none, recent: Changes<Item> = none) {
    this.#settled = settled
    this.#recent = recent
  }

  get(id: string): Item | undefined {
    return this.#recent.has(id) ? this.#recent.get(id) : this.#settled.get(id)
  }

  /** Returns the ids of the items that differ from those of an earlier timeline. */
  changedSince(before: TimelineItems<Item>): string[] {
    const maps = [before.#recent, this.#recent]
    if (before.#settled !== this.#settled) maps.push(before.#settled, this.#settled)
    const ids = new Set(maps.flatMap(map => [...map.keys()]))
    return [...ids].filter(id => this.get(id) !== before.get(id))
  }

  /** Returns a changed copy. `undefined` removes an item. */
  with(changes: Changes<Item>): TimelineItems<Item> {
    const recent = new Map([...this.#recent, ...changes])
    if (recent.size <= maxRecentChanges) return new TimelineItems(this.#settled, recent)
    const settled = new Map(this.#settled)
    for (const [id, item] of recent) {
      if (item) settled.set(id, item)
      else settled.delete(id)
    }
    return new TimelineItems(settled)
  }
}
