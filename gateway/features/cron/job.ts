import { z } from "zod"
import { nextTime, type Schedule, scheduleSchema } from "./schedule.ts"

const text = z.string().optional().catch(undefined)
const time = z.number().optional().catch(undefined)

const deliverySchema = z.object({
  mode: z.enum(["none", "announce"]).catch("none"),
  /** The gateway's id of the messenger. */
  channel: text,
  to: text,
  accountId: text,
})

const stateSchema = z.looseObject({
  nextRunAtMs: time,
  runningAtMs: time,
  /** The active run's id. If the gateway ends before the run, the next start records the end of the run by this id. */
  runningId: text,
  lastRunAtMs: time,
  lastStatus: z.enum(["ok", "error"]).optional().catch(undefined),
  lastError: text,
  lastDurationMs: time,
  /** Identifies the last report if it was a failure (see `failureKey`). */
  toldFailure: text,
  /** Ids of the runs whose reports haven't been delivered yet. */
  unreported: z.array(z.string()).optional().catch(undefined),
})

/** A scheduled task. Most invalid fields get a default, since users edit the file, too. */
export const jobSchema = z.looseObject({
  /** Part of file names and of a session key. */
  id: z.string().regex(/^[A-Za-z0-9][A-Za-z0-9_-]*$/),
  name: z.string().catch(""),
  schedule: z.custom<Schedule>(() => true),
  payload: z
    .looseObject({ message: text, text })
    .transform(({ message, text = "", ...rest }) => ({
      kind: "agentTurn",
      ...rest,
      message: message ?? text,
    }))
    .catch({ kind: "agentTurn", message: "" }),
  delivery: deliverySchema.catch({ mode: "none" }),
  agentId: text,
  enabled: z.boolean().default(true).catch(false),
  sessionTarget: text,
  wakeMode: text,
  createdAtMs: z.number().catch(0),
  updatedAtMs: z.number().catch(0),
  state: stateSchema.default({}).catch({}),
})

export type Job = z.output<typeof jobSchema>
export type JobState = Job["state"]

/**
 * Returns the key of the chat that all runs of a task share. The application recognises the end of a task by this form.
 */
export const sessionKeyOf = ({ id, agentId = "main" }: Job) => `agent:${agentId.toLowerCase()}:cron:${id}`

/** Returns the name of the file in the agent's workspace in which a run leaves notes for the next one. */
export const notesFileName = (id: string) => `task-${id}.md`

/**
 * Returns when a task is due next. A missed time stays until the task has run. A future time is recalculated, since
 * users edit schedules and travel to other time zones.
 */
export function nextRunTime(job: Job, now: number): number | undefined {
  const schedule = scheduleOf(job)
  const { nextRunAtMs = Infinity, lastRunAtMs = 0 } = job.state
  const next = nextTime(schedule, Math.min(nextRunAtMs - 1, now))
  // A task that runs only once isn't repeated after the clock was set back.
  const isDone = schedule.kind === "at" && next !== undefined && next <= lastRunAtMs
  return job.enabled && !isDone ? next : undefined
}

/**
 * Returns a task's schedule, or throws if it is invalid. Without `anchorMs`, intervals begin with the task's creation.
 */
export function scheduleOf({ schedule, createdAtMs }: Pick<Job, "schedule" | "createdAtMs">): Schedule {
  const found = scheduleSchema.safeParse(schedule)
  if (!found.success) throw new Error("The schedule has a part that is missing or wrong")
  return found.data.kind === "every" ? { anchorMs: createdAtMs, ...found.data } : found.data
}
