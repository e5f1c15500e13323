import type { CronJobView } from "../../../../common/host/cron.ts"

/**
 * Returns a schedule's cron expression. Undefined for other kinds, and for a schedule with a time zone, which the
 * expression doesn't contain.
 */
export function getScheduleExpression(schedule: CronJobView["schedule"]): string | undefined {
  if (typeof schedule === "string") return schedule || undefined
  return schedule.kind === "cron" && !schedule.tz ? schedule.expr : undefined
}

/**
 * Converts a time to the cron expression for every day: people who don't know cron type "7:30". Returns undefined for
 * any other text.
 */
export function cronOfTime(text: string): string | undefined {
  const [, hour, minute] = /^([01]?\d|2[0-3])[:.：]([0-5]\d)$/.exec(text.trim()) ?? []
  return hour && `${Number(minute)} ${Number(hour)} * * *`
}
