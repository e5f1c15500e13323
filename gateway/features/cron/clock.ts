import { log } from "../../core/log.ts"

/**
 * Milliseconds. A timer pauses while the computer sleeps, and doesn't notice a corrected clock, so the time is polled.
 */
const pollIntervalMs = 30_000

/** Starts what is due, and returns when to call it again: `now` if more may be due, undefined if nothing is planned. */
type Scheduler = (now: number) => number | undefined

const schedulers = new Set<Scheduler>()
let offset = 0
let timer: NodeJS.Timeout | undefined

/** Returns the current time for everything that runs on schedule. */
export const clockTime = () => Date.now() + offset

/** Sets how far this clock is ahead of the computer's, for tests. */
export function setClockOffset(ms: number) {
  offset = ms
  checkSchedule()
}

/**
 * Calls `scheduler` whenever something is due, and at least every 30 seconds, until the returned function is called.
 */
export function addScheduler(scheduler: Scheduler): () => void {
  schedulers.add(scheduler)
  checkSchedule()
  return () => void schedulers.delete(scheduler)
}

/** Checks soon what is due. To be called when a time was added or changed, or a run has ended. */
export function checkSchedule() {
  clearTimeout(timer)
  if (schedulers.size) timer = setTimeout(runSchedulers, 0)
}

function runSchedulers() {
  // Makes Node look up the computer's time zone again. Otherwise it keeps the one from its start.
  if (!process.env.TZ) delete process.env.TZ
  const now = clockTime()
  const next = [...schedulers].map(scheduler => {
    try {
      return scheduler(now) ?? Infinity
    } catch (error) {
      log.error(`Scheduled work could not be started: ${(error as Error).stack}`)
      return Infinity
    }
  })
  clearTimeout(timer)
  timer = setTimeout(runSchedulers, Math.min(pollIntervalMs, ...next.map(time => time - now)))
}
