import { Cron } from "croner"
import { z } from "zod"

export const scheduleSchema = z.discriminatedUnion("kind", [
  /** In the computer's time zone if `tz` is missing. */
  z.object({ kind: z.literal("cron"), expr: z.string(), tz: z.string().optional() }),
  z.object({ kind: z.literal("every"), everyMs: z.int().min(1000), anchorMs: z.number().optional() }),
  z.object({ kind: z.literal("at"), at: z.string() }),
])

export type Schedule = z.output<typeof scheduleSchema>

/**
 * Milliseconds. After that, nobody still waits for the missed run of a repeated task. It covers a computer that is off
 * at the weekend.
 */
const maxDelayMs = 3 * 24 * 60 * 60_000

/**
 * Returns the first time after a moment, or undefined if there is none. Throws a message for the user if the schedule
 * is invalid.
 */
export function nextTime(schedule: Schedule, after: number): number | undefined {
  if (schedule.kind === "cron") {
    const next = parseCron(schedule).nextRun(new Date(after))
    if (!next) throw new Error(`The schedule "${schedule.expr}" never comes`)
    return next.getTime()
  }
  if (schedule.kind === "every") return lastTime(schedule, after) + schedule.everyMs
  const time = lastTime(schedule, after)
  return time > after ? time : undefined
}

/**
 * Returns the latest time up to `now`. For a task that runs only once, returns its time, even if that is still to come.
 */
export function lastTime(schedule: Schedule, now: number): number {
  if (schedule.kind === "cron") {
    // croner only finds times before the given one.
    const [last] = parseCron(schedule).previousRuns(1, new Date(now + 1))
    return last?.getTime() ?? -Infinity
  }
  if (schedule.kind === "every") {
    const { everyMs, anchorMs = 0 } = schedule
    return anchorMs + Math.floor((now - anchorMs) / everyMs) * everyMs
  }
  const time = Date.parse(schedule.at)
  if (Number.isNaN(time)) throw new Error(`"${schedule.at}" is no time`)
  return time
}

function parseCron({ expr, tz }: { expr: string; tz?: string }) {
  try {
    if (tz !== undefined) new Intl.DateTimeFormat("en", { timeZone: tz })
  } catch {
    throw new Error(`Unknown time zone: ${tz}`)
  }
  try {
    return new Cron(expr, { mode: "5-part", timezone: tz, paused: true })
  } catch (error) {
    // Some users don't know cron and write "mondays".
    const isShort = expr.trim().split(/\s+/).length < 5
    const reason = isShort
      ? 'it takes five parts, such as "30 7 * * *" for each day at 7:30'
      : (error as Error).message.replace(/^CronPattern: /, "")
    throw new Error(`"${expr}" is no schedule: ${reason}`)
  }
}

/**
 * Whether something that was due at `time` should still be done. Of all times missed since, the latest counts: it is
 * made up for while somebody may still wait for the result. What should be done only once is always made up for.
 */
export function isDue(schedule: Schedule, time: number, now: number): boolean {
  if (time > now) return false
  return schedule.kind === "at" || now - time < maxDelayMs || now - lastTime(schedule, now) < maxDelayMs
}
