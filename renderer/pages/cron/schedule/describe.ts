import i18next from "i18next"
import type { CronJobView } from "../../../../common/host/cron.ts"
import { formatTime } from "../../../core/format-time.ts"
import { findPreset } from "./presets.ts"

/** Describes a cron expression in words. Returns the expression itself if the words would leave out a part of it. */
export function describeCronExpression(expression: string): string {
  const preset = findPreset(expression)
  if (preset) return i18next.t(`cron:presets.${preset.key}`)
  const fields = expression.split(" ")
  const [minute = "", hour = "", dayOfMonth, month, dayOfWeek] = fields
  if (fields.length !== 5 || month !== "*") return expression

  if (hour === "*" && dayOfMonth === "*" && dayOfWeek === "*") {
    const [, count] = /^\*\/(\d+)$/.exec(minute) ?? []
    return count ? i18next.t("cron:schedule.everyMinutes", { count: Number(count) }) : expression
  }
  if (!/^\d+$/.test(hour) || !/^\d+$/.test(minute)) return expression
  const time = `${hour}:${minute.padStart(2, "0")}`
  if (dayOfMonth === "*" && dayOfWeek === "*") return i18next.t("cron:schedule.dailyAt", { time })
  // Steps such as "*/2" name no day.
  if (`${dayOfMonth}${dayOfWeek}`.includes("/")) return expression
  if (dayOfMonth === "*") return i18next.t("cron:schedule.weeklyAt", { day: dayOfWeek, time })
  if (dayOfWeek === "*") return i18next.t("cron:schedule.monthlyAtDay", { day: dayOfMonth, time })
  return expression
}

const units = [
  { below: 60_000, ms: 1000, text: "cron:schedule.everySeconds" },
  { below: 3_600_000, ms: 60_000, text: "cron:schedule.everyMinutes" },
  { below: 86_400_000, ms: 3_600_000, text: "cron:schedule.everyHours" },
  { below: Number.POSITIVE_INFINITY, ms: 86_400_000, text: "cron:schedule.everyDays" },
] as const

export function formatCronSchedule(schedule: CronJobView["schedule"]): string {
  if (typeof schedule === "string")
    return schedule ? describeCronExpression(schedule) : i18next.t("cron:schedule.unknown")
  switch (schedule.kind) {
    case "cron":
      return describeCronExpression(schedule.expr)
    case "every": {
      const unit = units.find(({ below }) => schedule.everyMs < below) ?? units[3]
      return i18next.t(unit.text, { count: Math.round(schedule.everyMs / unit.ms) })
    }
    case "at":
      return i18next.t("cron:schedule.onceAt", { time: formatTime(new Date(schedule.at)) ?? schedule.at })
  }
}
