/** Milliseconds. Nobody can read a question in so short a time. */
const minReadingMs = 500
/** Milliseconds. A question that appears so soon after an answer is the next one, in the same place. */
const nextQuestionMs = 1000

let answeredAt = Number.NEGATIVE_INFINITY

/**
 * Whether to accept an answer. Returns false if it may be the second half of a slow double click on the previous
 * question. Times are those of `performance.now()`.
 */
export function acceptAnswer(shownAt: number, now = performance.now()): boolean {
  // A question that was visible before has moved up when the one above it was answered.
  const unreadFor = now - Math.max(shownAt, answeredAt)
  if (shownAt - answeredAt < nextQuestionMs && unreadFor < minReadingMs) return false
  answeredAt = now
  return true
}
