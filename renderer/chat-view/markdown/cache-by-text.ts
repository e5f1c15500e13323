/**
 * Returns a function that caches what `make` returns for each text: a transcript shows the same texts again whenever it
 * scrolls or is opened. When the cache has `limit` entries, it is cleared.
 */
export function cacheByText<Made>(limit: number, make: (text: string) => Made): (text: string) => Made {
  const known = new Map<string, Made>()
  return text => {
    const before = known.get(text)
    if (before !== undefined) return before
    const made = make(text)
    if (known.size >= limit) known.clear()
    known.set(text, made)
    return made
  }
}
