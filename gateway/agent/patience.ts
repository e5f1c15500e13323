import type { ModelError, ModelErrorKind } from "../models/model.ts"

const second = 1000
const firstPause = second / 2
const longestPause = 60 * second
/** To look whether the line is back costs nothing. */
const longestPauseOffline = 20 * second
/** Whoever asks for more leaves the answer to another model. */
const longestPauseWithSpare = 10 * second
/** A model that breaks off each time is not helped by patience. */
const mostUnfinished = 2

/** What is known of the endpoint that fails. */
export type Endpoint = {
  /** Another model stands by to answer in its place. */
  hasSpare: boolean
  /** Since this program began. If not, its address may be wrong. */
  hasAnswered: boolean
}

const passing: ModelErrorKind[] = ["busy", "cut", "unreachable", "faulty", "unfinished"]

/** Line trouble and busy providers: the same request can succeed a little later. */
export const mayPass = ({ kind }: ModelError) => passing.includes(kind)

/** Watches how often and for how long one step of a run has been in trouble. */
export function newPatience(clock = Date.now) {
  const begun = clock()
  let failures = 0
  let unfinished = 0
  let waited = 0
  let trouble: ModelErrorKind

  /** Milliseconds until the next try, nothing when there is to be none. */
  return function pauseAfter(error: ModelError, { hasSpare, hasAnswered }: Endpoint): number | undefined {
    const { kind, retryAfter = 0 } = error
    const fewTries = hasSpare || (kind === "faulty" && !hasAnswered)
    if (!mayPass(error) || (fewTries && failures === 2)) return undefined
    if (kind === "unfinished" && ++unfinished > mostUnfinished) return undefined
    // The long pauses were for another kind of trouble.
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
