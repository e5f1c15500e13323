import type { CronJobView } from "../../../../common/host/cron.ts"

/** The cron expression that tells the whole schedule, if one does: with a time zone of its own, none does. */
export function getScheduleExpression(schedule: CronJobView["schedule"]): string | undefined {
  if (typeof schedule === "string") return schedule || undefined
  return schedule.kind === "cron" && !schedule.tz ? schedule.expr : undefined
}

/** Whoever wants another hour than those offered, and doesn't know cron, writes "7:30". */
export function cronOfTime(text: string): string | undefined {
  const [, hour, minute] = /^([01]?\d|2[0-3])[:.：]([0-5]\d)$/.exec(text.trim()) ?? []
  return hour && `${Number(minute)} ${Number(hour)} * * *`
}
