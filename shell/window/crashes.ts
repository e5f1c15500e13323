const tooSoon = 10_000

let last = Number.NEGATIVE_INFINITY

/** A crashed window opens again by itself, but not one that crashes at once again. */
export function mayRecover(now = performance.now()): boolean {
  const again = now - last < tooSoon
  last = now
  return !again
}
