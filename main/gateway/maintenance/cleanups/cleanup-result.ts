export interface CleanupResult {
  /** The names of the removed entries. */
  removed: string[]
  /** The number of examined links. */
  examined: number
  /** The number of entries that couldn't be listed or removed. */
  failed: number
}

export function addResults(results: CleanupResult[]): CleanupResult {
  return {
    removed: results.flatMap(({ removed }) => removed),
    examined: results.reduce((sum, { examined }) => sum + examined, 0),
    failed: results.reduce((sum, { failed }) => sum + failed, 0),
  }
}
