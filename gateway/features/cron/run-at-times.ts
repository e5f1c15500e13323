import { log } from "../../core/log.ts"
import { addScheduler, clockTime } from "./clock.ts"
import { isDue, nextTime } from "./schedule.ts"

/**
 * Runs `work` at the times of a cron expression until the returned function is called. One run makes up for all times
 * that were missed after `since`, if it isn't too late for that (see `isDue`): pass the time of the last run, and that
 * includes times before a restart. A time at which the work is still running is skipped.
 */
export function runAtTimes(
  expr: string,
  work: () => Promise<void> | void,
  since: number = clockTime(),
): () => void {
  const schedule = { kind: "cron", expr } as const
  let next = nextTime(schedule, since)
  let isBusy = false
  return addScheduler(now => {
    if (!isBusy && next !== undefined && isDue(schedule, next, now)) {
      isBusy = true
      Promise.resolve()
        .then(work)
        .catch(error => log.error(`The work scheduled for "${expr}" failed: ${error.stack}`))
        .finally(() => (isBusy = false))
    }
    // Recalculated each time: the clock may have been set back, and the computer may be in another time zone.
    next = nextTime(schedule, now)
    return next
  })
}
