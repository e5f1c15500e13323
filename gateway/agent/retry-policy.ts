import { loadingModel } from "../models/error-patterns.ts"
import type { ModelError, ModelErrorKind } from "../models/model.ts"

const second = 1000
const minute = 60 * second

export type Endpoint = {
  /** Whether a fallback model is available. */
  hasFallback: boolean
  /** Whether it has responded since the gateway started. If not, its address may be wrong. */
  hasResponded: boolean
}

/** The policy gives up at the first of these limits. */
type Limits = {
  /** Counts the retries after all kinds of errors. */
  maxRetries?: number
  /** The longest pause that the provider may ask for. */
  maxRetryAfterMs?: number
  /** All pauses together. */
  maxTotalPauseMs?: number
  /** All tries and pauses together. */
  maxDurationMs?: number
}

type Retries = {
  /** The longest pause, unless the provider asks for a longer one. */
  maxBackoffMs: number
  /** Counts only the retries after this kind of error. */
  maxRetriesOfKind?: number
  withFallback: Limits
  hasResponded: Limits
  neverResponded: Limits
}

const defaultRetries: Retries = {
  maxBackoffMs: minute,
  withFallback: { maxRetries: 2, maxRetryAfterMs: 10 * second },
  hasResponded: { maxTotalPauseMs: 5 * minute },
  neverResponded: { maxDurationMs: 10 * second },
}

/** Even after an error without retries, a fallback model may take over. */
const retriesAfter: Record<ModelErrorKind, Retries | "none"> = {
  // A rate limit, or an overloaded server.
  busy: defaultRetries,
  // The reply broke off.
  cut: defaultRetries,
  // No connection was possible. Checking whether the network is back costs nothing.
  unreachable: { ...defaultRetries, maxBackoffMs: 20 * second },
  // The server failed, or closed the connection without a response. If it has never responded, that may be permanent.
  faulty: { ...defaultRetries, neverResponded: { maxRetries: 2, maxRetryAfterMs: minute } },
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
  return function pauseAfter(error: ModelError, { hasFallback, hasResponded }: Endpoint): number | undefined {
    const { kind, retryAfterMs = 0 } = error
    const retries = retriesAfter[kind]
    if (retries === "none") return undefined
    const { maxRetriesOfKind = Infinity } = retries
    // Checking whether a server has loaded its model costs nothing.
    const maxBackoffMs = loadingModel.test(error.message) ? 20 * second : retries.maxBackoffMs
    const limits = retries[hasFallback ? "withFallback" : hasResponded ? "hasResponded" : "neverResponded"]
    const { maxRetries = Infinity, maxRetryAfterMs = Infinity } = limits
    const { maxTotalPauseMs = Infinity, maxDurationMs = Infinity } = limits
    const timeLeft = Math.min(maxTotalPauseMs - totalPause, maxDurationMs - (clock() - startedAt))
    if (
      retriedKinds.length >= maxRetries ||
      retriedKinds.filter(other => other === kind).length >= maxRetriesOfKind ||
      retryAfterMs > Math.min(maxRetryAfterMs, timeLeft) ||
      timeLeft <= 0
    )
      return undefined

    // The backoff has grown for another kind of error.
    if (kind !== retriedKinds.at(-1)) backoff = Math.min(backoff, 4.5 * second)
    const pause = Math.max(retryAfterMs, Math.min(backoff, maxBackoffMs, timeLeft))
    backoff *= 3
    retriedKinds.push(kind)
    totalPause += pause
    return pause
  }
}
