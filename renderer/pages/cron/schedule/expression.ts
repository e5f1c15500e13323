import type { CronJobView } from "../../../../common/host/cron.ts"

/** The cron expression that tells the whole schedule, if one does: with a time zone of its own, none does. */
export function getScheduleExpression(schedule: CronJobView["schedule"]): string | undefined {
  if (typeof schedule === "string") return schedule || undefined
  return schedule.kind === "cron" && !schedule.tz ? schedule.expr : undefined
}
