type Changes<Item> = ReadonlyMap<string, Item | undefined>

const none: Changes<never> = new Map()
const mostChanges = 30

/**
 * The items of a timeline by their ids. It never changes: with each word that arrives there is a new one. So what
 * changed lately stands in a small map, and the thousands of other items are copied only now and then.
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

  /** The ids of the items that were others in an earlier timeline. */
  changedSince(before: TimelineItems<Item>): string[] {
    const maps = [before.#recent, this.#recent]
    if (before.#settled !== this.#settled) maps.push(before.#settled, this.#settled)
    const ids = new Set(maps.flatMap(map => [...map.keys()]))
    return [...ids].filter(id => this.get(id) !== before.get(id))
  }

  /** `undefined` stands for an item that was removed. */
  with(changes: Changes<Item>): TimelineItems<Item> {
    const recent = new Map([...this.#recent, ...changes])
    if (recent.size <= mostChanges) return new TimelineItems(this.#settled, recent)
    const settled = new Map(this.#settled)
    for (const [id, item] of recent) {
      if (item) settled.set(id, item)
      else settled.delete(id)
    }
    return new TimelineItems(settled)
  }
}
