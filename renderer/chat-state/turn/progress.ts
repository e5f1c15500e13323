/** When the turn in progress last gave a sign of life. */
let lastProgressAt = 0

export const noteProgress = (): void => {
  lastProgressAt = Date.now()
}
export const msSinceProgress = (): number => Date.now() - lastProgressAt
