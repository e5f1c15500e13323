import { setTimeout as wait } from "node:timers/promises"

const maxWaitMs = 3000

let last: Promise<unknown> = Promise.resolve()

/**
 * Queues attempts to connect, since loading a messenger's package blocks the whole gateway for a moment. A service that
 * is slow to respond delays the next attempt by three seconds at most.
 */
export function queueConnect<T>(work: () => Promise<T>): Promise<T> {
  const next = last.then(work)
  last = Promise.race([next, last.then(() => wait(maxWaitMs))]).catch(() => {})
  return next
}
