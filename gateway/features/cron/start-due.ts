import { runsOf } from "../../agent/active-run.ts"
import { hasPlace } from "../../agent/queue.ts"
import { type Job, scheduleOf, sessionKeyOf } from "./job.ts"
import { changeJobs, readJobs } from "./jobs-file.ts"
import { isRunning, settleCut, startTask } from "./run-task.ts"
import { isDue } from "./schedule.ts"

const timeOf = ({ state }: Job) => state.nextRunAtMs ?? Infinity

/**
 * Begins one of the tasks that are due when there is a place for it. A run is written to the disk as soon as it is
 * handed over: a thousand in one go would stop the program for many seconds. Answers when to ask again.
 */
export function startDue(now: number): number | undefined {
  const known = readJobs()
  // The first question for the time zone takes longer than all the rest here.
  if (!known.length) return undefined
  followMachine(now)
  for (const job of known) if (job.state.runningAtMs !== undefined && !isRunning(job.id)) settleCut(job)
  leaveOut(job => timeOf(job) <= now && (isRunning(job.id) || !isDue(scheduleOf(job), timeOf(job), now)))

  const jobs = readJobs()
  if (hasPlace("task")) {
    const due = jobs.filter(job => timeOf(job) <= now)
    // Where the user is writing in a task's chat, they would have to wait behind it.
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
/** After a smaller correction of the clock a task would run twice. */
const setBackMs = 5 * 60_000

/** On a journey nine o'clock becomes another moment, and so it does on a machine whose clock is set back. */
function followMachine(now: number) {
  const found = Intl.DateTimeFormat().resolvedOptions().timeZone
  if (found !== timeZone || latest - now > setBackMs) changeJobs(() => ({}))
  timeZone = found
  latest = now
}

/** The next time of these tasks is the first after now. */
const leaveOut = (isMeant: (job: Job) => boolean) =>
  changeJobs(job => (isMeant(job) ? { state: { ...job.state, nextRunAtMs: undefined } } : undefined))
