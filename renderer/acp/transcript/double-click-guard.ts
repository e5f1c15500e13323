/** Milliseconds. Nobody can read a question in so short a time. */
const minReadingMs = 500
/** Milliseconds. A question that appears so soon after an answer is the next one, in the same place. */
const nextQuestionMs = 1000

let answeredAt = Number.NEGATIVE_INFINITY

/**
 * Accepts an answer, and records its time. Returns false if it may be the second half of a slow double click on the
 * previous question. To be called once for each click. Times are those of `performance.now()`.
 */
export function tryAcceptAnswer(shownAt: number, now = performance.now()): boolean {
  const isNextQuestion = shownAt < answeredAt + nextQuestionMs
  // A question that was visible before has moved up when the one above it was answered.
  const readableSince = Math.max(shownAt, answeredAt)
  if (isNextQuestion && now < readableSince + minReadingMs) return false
  answeredAt = now
  return true
}
