import { randomUUID } from "node:crypto"
import { type Params, textParam } from "../../server/methods.ts"
import { checkSchedule, clockTime } from "./clock.ts"
import { type Job, scheduleOf } from "./job.ts"
import { addJob, changeJobs, findJob, readJobs, removeJob } from "./jobs-file.ts"
import { type DeliveryPatch, parseJobPatch, parseNewJob } from "./params.ts"
import { removeLog } from "./run-log.ts"
import { isTaskRunning, startTask, stopTask } from "./run-task.ts"
import { nextTime } from "./schedule.ts"

export const listTasks = ({ includeDisabled }: Params) => ({
  jobs: readJobs().filter(({ enabled }) => enabled || includeDisabled === true),
})

export function addTask(params: Params): Job {
  const now = clockTime()
  const given = parseNewJob(params)
  const job = {
    enabled: true,
    ...given,
    delivery: withChanges({ mode: "none" }, given.delivery),
    id: randomUUID(),
    createdAtMs: now,
    updatedAtMs: now,
  }
  requireFutureTime(job)
  addJob(job)
  checkSchedule()
  return findJob(job.id)!
}

export function updateTask(params: Params): Job {
  const job = findTask(params)
  const patch = parseJobPatch(params.patch)
  const { schedule = job.schedule, enabled = job.enabled } = patch
  const isBeingEnabled = enabled && !job.enabled
  if (patch.schedule || isBeingEnabled) requireFutureTime({ ...job, schedule })
  // A time of the old schedule, or one during a pause, doesn't count as missed.
  const state = patch.schedule || isBeingEnabled ? { ...job.state, nextRunAtMs: undefined } : job.state
  const delivery = withChanges(job.delivery, patch.delivery)
  const fields = { ...patch, delivery, state, updatedAtMs: clockTime() }
  changeJobs(({ id }) => (id === job.id ? fields : undefined))
  checkSchedule()
  return findJob(job.id)!
}

/** Removes a task with its log, and aborts its run. Its chat stays. */
export function removeTask(params: Params) {
  const { id } = findTask(params)
  removeJob(id)
  stopTask(id)
  removeLog(id)
}

/** Starts a task now, whatever its schedule is. Throws if it is already running. */
export function runTask(params: Params) {
  const job = findTask(params)
  if (isTaskRunning(job.id)) throw new Error(`The task "${job.name}" is already running`)
  return { runId: startTask(job) }
}

function findTask(params: Params): Job {
  const id = textParam(params, "id")
  const job = findJob(id)
  if (!job) throw new Error(`There is no task with the id "${id}"`)
  return job
}

/** Throws if a task would never run: its only time has passed, or its schedule is invalid. */
function requireFutureTime(job: Pick<Job, "schedule" | "createdAtMs">) {
  if (nextTime(scheduleOf(job), clockTime()) === undefined)
    throw new Error("The time of this task has passed")
}

/** Returns a delivery with the changed fields. An empty text removes a field. */
const withChanges = (delivery: Job["delivery"], changes?: DeliveryPatch): Job["delivery"] => ({
  ...delivery,
  ...Object.fromEntries(Object.entries(changes ?? {}).map(([key, value]) => [key, value || undefined])),
})
