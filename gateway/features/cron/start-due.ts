import { runsOf } from "../../agent/active-run.ts"
import { hasFreeSlot } from "../../agent/run-queue.ts"
import { type Job, scheduleOf, sessionKeyOf } from "./job.ts"
import { changeJobs, readJobs } from "./jobs-file.ts"
import { isTaskRunning, recordInterrupted, startTask } from "./run-task.ts"
import { isDue } from "./schedule.ts"

const timeOf = ({ state }: Job) => state.nextRunAtMs ?? Infinity

/**
 * Starts one of the due tasks if there is a free slot, and returns when to call this again. Only one at a time: each
 * run is written to disk when it starts, and a thousand at once would block the gateway for many seconds.
 */
export function startDue(now: number): number | undefined {
  const known = readJobs()
  // The first query of the time zone takes longer than everything else here.
  if (!known.length) return undefined
  recalculateTimes(now)
  for (const job of known)
    if (job.state.runningAtMs !== undefined && !isTaskRunning(job.id)) recordInterrupted(job)
  skipMissedTimes(
    job => timeOf(job) <= now && (isTaskRunning(job.id) || !isDue(scheduleOf(job), timeOf(job), now)),
  )

  const jobs = readJobs()
  if (hasFreeSlot("task")) {
    const due = jobs.filter(job => timeOf(job) <= now)
    // Skips a task while the user is writing in its chat: they would have to wait for it.
    const free = due.filter(job => !runsOf(sessionKeyOf(job)).length)
    const [next] = free.sort((one, other) => timeOf(one) - timeOf(other))
    if (next) {
      startTask(next, { wasDue: true })
      return now
    }
  }
  return Math.min(...jobs.map(timeOf).filter(time => time > now))
}

let timeZone = ""
let latest = 0
/**
 * Milliseconds. Smaller corrections of the clock are ignored: if the times were recalculated, a task that has just run
 * would be due again.
 */
const minSetBackMs = 5 * 60_000

/** Recalculates the times of all tasks if the computer is in another time zone, or its clock was set back. */
function recalculateTimes(now: number) {
  const found = Intl.DateTimeFormat().resolvedOptions().timeZone
  if (found !== timeZone || latest - now > minSetBackMs) changeJobs(() => ({}))
  timeZone = found
  latest = now
}

/** Skips the missed times of the matching tasks: they are due next at their first time from now on. */
const skipMissedTimes = (isMeant: (job: Job) => boolean) =>
  changeJobs(job => (isMeant(job) ? { state: { ...job.state, nextRunAtMs: undefined } } : undefined))
