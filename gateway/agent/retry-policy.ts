import type { ModelError, ModelErrorKind } from "../models/model.ts"

const second = 1000
const firstPause = second / 2
const longestPause = 60 * second
/** Checking whether the network is back costs nothing. */
const longestPauseOffline = 20 * second
/** If a provider asks for a longer pause, the fallback model takes over. */
const longestPauseWithSpare = 10 * second
/** Retrying doesn't help a model that stops early each time. */
const mostUnfinished = 2

export type Endpoint = {
  /** Whether a fallback model is available. */
  hasSpare: boolean
  /** Whether it has answered since the program started. If not, its address may be wrong. */
  hasAnswered: boolean
}

const passing: ModelErrorKind[] = ["busy", "cut", "unreachable", "faulty", "unfinished"]

/** Whether an error is transient, like network trouble or a rate limit, so that a retry can succeed. */
export const mayPass = ({ kind }: ModelError) => passing.includes(kind)

/** The retry policy for one step of a run: exponential backoff, limited by the number of tries or the total time. */
export function newRetryPolicy(clock = Date.now) {
  const begun = clock()
  let failures = 0
  let unfinished = 0
  let waited = 0
  let trouble: ModelErrorKind

  /** Returns the milliseconds until the next try, or undefined to give up. */
  return function pauseAfter(error: ModelError, { hasSpare, hasAnswered }: Endpoint): number | undefined {
    const { kind, retryAfter = 0 } = error
    const fewTries = hasSpare || (kind === "faulty" && !hasAnswered)
    if (!mayPass(error) || (fewTries && failures === 2)) return undefined
    if (kind === "unfinished" && ++unfinished > mostUnfinished) return undefined
    // The backoff has grown for another kind of error.
    if (kind !== trouble) failures = Math.min(failures, 2)
    trouble = kind
    const inAll = hasAnswered ? 300 * second - waited : 10 * second - (clock() - begun)
    const left = hasSpare ? longestPauseWithSpare : fewTries ? longestPause : inAll
    if (left <= 0 || retryAfter > left) return undefined
    const longest = kind === "unreachable" ? longestPauseOffline : longestPause
    const pause = Math.max(retryAfter, Math.min(firstPause * 3 ** failures, longest, left))
    failures++
    waited += pause
    return pause
  }
}
