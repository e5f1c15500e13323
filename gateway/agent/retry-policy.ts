import type { ModelError, ModelErrorKind } from "../models/model.ts"

const second = 1000
const minute = 60 * second

export type Endpoint = {
  /** Whether a fallback model is available. */
  hasFallback: boolean
  /** Whether it has answered since the program started. If not, its address may be wrong. */
  hasAnswered: boolean
}

/** The policy gives up at the first of these limits. Times are in milliseconds. */
type Limits = {
  /** Counts the retries after all kinds of errors. */
  maxRetries?: number
  /** The longest pause that the provider may ask for. */
  maxRetryAfter?: number
  /** All pauses together. */
  maxTotalPause?: number
  /** All tries and pauses together. */
  maxDuration?: number
}

type Retries = {
  /** Milliseconds. The longest pause, unless the provider asks for a longer one. */
  maxBackoff: number
  /** Counts only the retries after this kind of error. */
  maxRetriesOfKind?: number
  withFallback: Limits
  hasAnswered: Limits
  neverAnswered: Limits
}

const defaultRetries: Retries = {
  maxBackoff: minute,
  withFallback: { maxRetries: 2, maxRetryAfter: 10 * second },
  hasAnswered: { maxTotalPause: 5 * minute },
  neverAnswered: { maxDuration: 10 * second },
}

/** Even after an error without retries, a fallback model may take over. */
const retriesAfter: Record<ModelErrorKind, Retries | "none"> = {
  // A rate limit, or an overloaded server.
  busy: defaultRetries,
  // The reply broke off.
  cut: defaultRetries,
  // No connection was possible. Checking whether the network is back costs nothing.
  unreachable: { ...defaultRetries, maxBackoff: 20 * second },
  // The server failed, or closed the connection without an answer. If it has never answered, that may be permanent.
  faulty: { ...defaultRetries, neverAnswered: { maxRetries: 2, maxRetryAfter: minute } },
  // The model stopped before it was done. Retrying doesn't help if it does so each time.
  unfinished: { ...defaultRetries, maxRetriesOfKind: 2 },
  // The read timeout has expired. The application keeps the prompt, so that the user can retry it.
  silent: "none",
  // The API key or the sign-in was rejected.
  refused: "none",
  // The chat is compacted instead.
  context: "none",
  // The request is repeated without tools instead.
  "no tools": "none",
  other: "none",
}

/** Whether an error is transient, like network trouble or a rate limit, so that a retry can succeed. */
export const isTransient = ({ kind }: ModelError) => retriesAfter[kind] !== "none"

/** The retry policy for one step of a run: exponential backoff, within the limits of `retriesAfter`. */
export function newRetryPolicy(clock = Date.now) {
  const startedAt = clock()
  const retriedKinds: ModelErrorKind[] = []
  let totalPause = 0
  let backoff = second / 2

  /** Returns the milliseconds until the next try, or undefined to give up. */
  return function pauseAfter(error: ModelError, { hasFallback, hasAnswered }: Endpoint): number | undefined {
    const { kind, retryAfter = 0 } = error
    const retries = retriesAfter[kind]
    if (retries === "none") return undefined
    const { maxBackoff, maxRetriesOfKind = Infinity } = retries
    const limits = retries[hasFallback ? "withFallback" : hasAnswered ? "hasAnswered" : "neverAnswered"]
    const { maxRetries = Infinity, maxRetryAfter = Infinity } = limits
    const { maxTotalPause = Infinity, maxDuration = Infinity } = limits
    const timeLeft = Math.min(maxTotalPause - totalPause, maxDuration - (clock() - startedAt))
    if (
      retriedKinds.length >= maxRetries ||
      retriedKinds.filter(other => other === kind).length >= maxRetriesOfKind ||
      retryAfter > Math.min(maxRetryAfter, timeLeft) ||
      timeLeft <= 0
    )
      return undefined

    // The backoff has grown for another kind of error.
    if (kind !== retriedKinds.at(-1)) backoff = Math.min(backoff, 4.5 * second)
    const pause = Math.max(retryAfter, Math.min(backoff, maxBackoff, timeLeft))
    backoff *= 3
    retriedKinds.push(kind)
    totalPause += pause
    return pause
  }
}
