/** Milliseconds since 1970. When the current turn last made progress. */
let lastProgressAt = 0

export const noteProgress = (): void => {
  lastProgressAt = Date.now()
}
export const msSinceProgress = (): number => Date.now() - lastProgressAt
