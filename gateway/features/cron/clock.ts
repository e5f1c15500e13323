import { log } from "../../core/log.ts"

/** A timer stands still while the machine sleeps, and knows nothing of a clock that was put right. */
const longestPause = 30_000

/** Does something of what is due at a moment, and answers when to ask again: at once when there may be more. */
type Look = (now: number) => number | undefined

const looks = new Set<Look>()
let offset = 0
let timer: NodeJS.Timeout | undefined

/** The time for all that is done by the clock. */
export const clockTime = () => Date.now() + offset

/** Puts the clock forward by so much against that of the machine. */
export function moveClock(ms: number) {
  offset = ms
  lookAtClock()
}

/** Asks again and again what is due until the returned function is called. */
export function followClock(look: Look): () => void {
  looks.add(look)
  lookAtClock()
  return () => void looks.delete(look)
}

/** For a new or another time to wait for. */
export function lookAtClock() {
  clearTimeout(timer)
  if (looks.size) timer = setTimeout(lookNow, 0)
}

function lookNow() {
  // Has the program look where it is: it knows only the time zone in which it was started.
  if (!process.env.TZ) delete process.env.TZ
  const now = clockTime()
  const next = [...looks].map(look => {
    try {
      return look(now) ?? Infinity
    } catch (error) {
      log.error(`What is due could not be begun: ${(error as Error).stack}`)
      return Infinity
    }
  })
  clearTimeout(timer)
  timer = setTimeout(lookNow, Math.min(longestPause, ...next.map(time => time - now)))
}
