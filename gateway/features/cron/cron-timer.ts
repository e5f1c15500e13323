import { log } from "../../core/log.ts"
import { clockTime, followClock } from "./clock.ts"
import { isDue, nextTime } from "./schedule.ts"

/**
 * Has work done at the times of a cron expression until the returned function is called. Times that were missed since
 * `since` are made up for by one; give the time when it was last done, and this holds over restarts too. A time at
 * which the work is still going is left out.
 */
export function atTimes(
  expr: string,
  work: () => Promise<void> | void,
  since: number = clockTime(),
): () => void {
  const schedule = { kind: "cron", expr } as const
  let next = nextTime(schedule, since)
  let isBusy = false
  return followClock(now => {
    if (!isBusy && next !== undefined && isDue(schedule, next, now)) {
      isBusy = true
      Promise.resolve()
        .then(work)
        .catch(error => log.error(`What is done at "${expr}" failed: ${error.stack}`))
        .finally(() => (isBusy = false))
    }
    // Each time anew: the clock can have been set back, and the machine can be in another time zone.
    next = nextTime(schedule, now)
    return next
  })
}
