import { randomUUID } from "node:crypto"
import { type Params, textParam } from "../../server/methods.ts"
import { checkSchedule, clockTime } from "./clock.ts"
import { type Job, scheduleOf } from "./job.ts"
import { addJob, changeJobs, findJob, readJobs, removeJob } from "./jobs-file.ts"
import { type DeliveryPatch, jobPatch, newJob } from "./params.ts"
import { removeLog } from "./run-log.ts"
import { isRunning, startTask, stopTask } from "./run-task.ts"
import { nextTime } from "./schedule.ts"

export const listTasks = ({ includeDisabled }: Params) => ({
  jobs: readJobs().filter(({ enabled }) => enabled || includeDisabled === true),
})

export function addTask(params: Params): Job {
  const now = clockTime()
  const given = newJob(params)
  const job = {
    enabled: true,
    ...given,
    delivery: withChanges({ mode: "none" }, given.delivery),
    id: randomUUID(),
    createdAtMs: now,
    updatedAtMs: now,
  }
  requireTime(job)
  addJob(job)
  checkSchedule()
  return findJob(job.id)!
}

export function updateTask(params: Params): Job {
  const job = findTask(params)
  const patch = jobPatch(params.patch)
  const { schedule = job.schedule, enabled = job.enabled } = patch
  const isBeingEnabled = enabled && !job.enabled
  if (patch.schedule || isBeingEnabled) requireTime({ ...job, schedule })
  // A time of the old schedule, or one during a pause, doesn't count as missed.
  const state = patch.schedule || isBeingEnabled ? { ...job.state, nextRunAtMs: undefined } : job.state
  const delivery = withChanges(job.delivery, patch.delivery)
  const fields = { ...patch, delivery, state, updatedAtMs: clockTime() }
  changeJobs(({ id }) => (id === job.id ? fields : undefined))
  checkSchedule()
  return findJob(job.id)!
}

export function removeTask(params: Params) {
  const { id } = findTask(params)
  removeJob(id)
  stopTask(id)
  removeLog(id)
}

export function runTask(params: Params) {
  const job = findTask(params)
  if (isRunning(job.id)) throw new Error(`The task "${job.name}" is already running`)
  return { runId: startTask(job) }
}

function findTask(params: Params): Job {
  const id = textParam(params, "id")
  const job = findJob(id)
  if (!job) throw new Error(`There is no task with the id "${id}"`)
  return job
}

function requireTime(job: Pick<Job, "schedule" | "createdAtMs">) {
  if (nextTime(scheduleOf(job), clockTime()) === undefined)
    throw new Error("The time of this task has passed")
}

/** Changes single fields. An empty text removes one. */
const withChanges = (delivery: Job["delivery"], changes?: DeliveryPatch): Job["delivery"] => ({
  ...delivery,
  ...Object.fromEntries(Object.entries(changes ?? {}).map(([key, value]) => [key, value || undefined])),
})
