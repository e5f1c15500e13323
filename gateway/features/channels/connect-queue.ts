import { setTimeout as wait } from "node:timers/promises"

const longestTurn = 3000

let last: Promise<unknown> = Promise.resolve()

/**
 * Loading a messenger's package stops the whole program for a moment, so never two in one go. A service that is slow
 * to answer keeps the next one waiting for a few seconds only.
 */
export function inOrder<T>(work: () => Promise<T>): Promise<T> {
  const next = last.then(work)
  last = Promise.race([next, last.then(() => wait(longestTurn))]).catch(() => {})
  return next
}
