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
  /** The run that is going: of one that the program's end has cut, only this is left. */
  runningId: text,
  lastRunAtMs: time,
  lastStatus: z.enum(["ok", "error"]).optional().catch(undefined),
  lastError: text,
  lastDurationMs: time,
  /** What the recipient of the results heard last, if it was a failure (`failureTold`). */
  toldFailure: text,
  /** The runs whose results are still on their way to the messenger. */
  unreported: z.array(z.string()).optional().catch(undefined),
})

/** A task, as this program reads it from a file that people edit too. */
export const jobSchema = z.looseObject({
  /** It names a file and stands in a session key. */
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

/** All runs of a task are in this chat. The application knows by the key that a task has ended. */
export const sessionKeyOf = ({ id, agentId = "main" }: Job) => `agent:${agentId.toLowerCase()}:cron:${id}`

/** In the workspace of its agent: what a run leaves for the next one. */
export const notesOf = (id: string) => `task-${id}.md`

/**
 * When a task is due next. A time that has passed stays until the task has run; one to come is reckoned anew, since
 * people edit schedules, and travel.
 */
export function nextRun(job: Job, now: number): number | undefined {
  const schedule = scheduleOf(job)
  const { nextRunAtMs = Infinity, lastRunAtMs = 0 } = job.state
  const next = nextTime(schedule, Math.min(nextRunAtMs - 1, now))
  // What is to be done once stays done when the clock is set back.
  const isDone = schedule.kind === "at" && next !== undefined && next <= lastRunAtMs
  return job.enabled && !isDone ? next : undefined
}

/** An interval is counted from the making of its task when it names no other beginning. */
export function scheduleOf({ schedule, createdAtMs }: Pick<Job, "schedule" | "createdAtMs">): Schedule {
  const found = scheduleSchema.safeParse(schedule)
  if (!found.success) throw new Error("The schedule has a part that is missing or wrong")
  return found.data.kind === "every" ? { anchorMs: createdAtMs, ...found.data } : found.data
}
