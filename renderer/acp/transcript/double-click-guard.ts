/** Nobody has read a question in so short a time. */
const unreadMs = 500
/** So long after an answer, the question that comes up is the one after it, at the same place. */
const nextMs = 1000

let answeredAt = Number.NEGATIVE_INFINITY

/**
 * Whether a question takes the answer that is given now. It doesn't when that may be the second half of a slow double
 * click on the question before. Times are those of `performance.now()`.
 */
export function takeAnswer(shownAt: number, now = performance.now()): boolean {
  // One that was there already has moved when the question above it was answered.
  const unreadFor = now - Math.max(shownAt, answeredAt)
  if (shownAt - answeredAt < nextMs && unreadFor < unreadMs) return false
  answeredAt = now
  return true
}
