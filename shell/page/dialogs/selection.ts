/** The selected rows of a list: one, several single ones, or all between two. */
export class Selection {
  /** The row from which the keyboard moves on, or -1 if there is none. */
  current = -1
  #anchor = -1
  #selected = new Set<number>()
  #length: number

  constructor(length: number) {
    this.#length = length
  }

  get indices(): number[] {
    return [...this.#selected].sort((a, b) => a - b)
  }

  has = (index: number): boolean => this.#selected.has(index)

  /**
   * Selects only this row. With `extend` (Shift), selects all rows from the last one that was selected without it. With
   * `toggle` (Ctrl), adds or removes this row. An index without a row clears the selection.
   */
  select(index: number, extend = false, toggle = false): void {
    if (index < 0 || index >= this.#length) {
      this.#selected.clear()
      this.current = this.#anchor = -1
    } else if (extend && this.#anchor >= 0) {
      const [first, last] = [this.#anchor, index].sort((a, b) => a - b) as [number, number]
      this.#selected = new Set(Array.from({ length: last - first + 1 }, (_, step) => first + step))
      this.current = index
    } else {
      if (!toggle) this.#selected = new Set([index])
      else if (!this.#selected.delete(index)) this.#selected.add(index)
      this.current = this.#anchor = index
    }
  }
}
