export interface CleanupResult {
  /** The names of what was removed. */
  removed: string[]
  /** How many links were looked at. */
  examined: number
  /** How many could not be listed or removed. */
  failed: number
}

export function addResults(results: CleanupResult[]): CleanupResult {
  return {
    removed: results.flatMap(({ removed }) => removed),
    examined: results.reduce((sum, { examined }) => sum + examined, 0),
    failed: results.reduce((sum, { failed }) => sum + failed, 0),
  }
}
