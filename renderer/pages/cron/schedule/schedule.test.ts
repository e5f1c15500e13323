import { afterEach, beforeAll, expect, test, vi } from "vitest"
import type { CronJobView } from "../../../../common/host/cron.ts"
import { initTranslations } from "../../../core/i18n.ts"
import { describeCronExpression, formatCronSchedule } from "./describe.ts"
import { cronOfTime } from "./expression.ts"
import { previewNextRun } from "./next-run.ts"
import { cronSchedulePresets, findPreset } from "./presets.ts"

beforeAll(() => initTranslations("en"))
afterEach(() => vi.unstubAllEnvs())

test.each([
  ["0 9 * * 1", "Weekly (Mon 9am)"],
  ["*/10 * * * *", "Every 10 minutes"],
  ["5 7 * * *", "Daily at 7:05"],
  ["30 8 * * 2", "Weekly on 2 at 8:30"],
  ["15 10 5 * *", "Monthly on day 5 at 10:15"],
  // Expressions that a phrase would describe only in part stay as they are.
  ["0 */2 * * *"],
  ["*/10 9 * * 1"],
  ["*/10 * * * 1"],
  ["0 9 1 6 *"],
  ["0 9 1 * 1"],
  ["0 9 */2 * *"],
  ["0 9-17 * * *"],
  ["0,30 9 * * *"],
  ["0 * * * 1"],
  ["0 9 * *"],
])("the cron expression %s is described as %s", (expression, text = expression) => {
  expect(describeCronExpression(expression)).toBe(text)
})

const at = "2027-01-14T18:00:00"
const atText = new Date(at).toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" })

test.each<[CronJobView["schedule"], string]>([
  [{ kind: "cron", expr: "0 7 * * *", tz: "Asia/Tokyo" }, "Daily at 7:00"],
  [{ kind: "every", everyMs: 30_000 }, "Every 30s"],
  [{ kind: "every", everyMs: 90_000 }, "Every 2 minutes"],
  [{ kind: "every", everyMs: 7_200_000 }, "Every 2 hours"],
  [{ kind: "every", everyMs: 172_800_000 }, "Every 2 days"],
  [{ kind: "at", at }, `Once at ${atText}`],
  [{ kind: "at", at: "soon" }, "Once at soon"],
  ["", "Unknown"],
])("the schedule %j is described as %s", (schedule, text) => {
  expect(formatCronSchedule(schedule)).toBe(text)
})

const nextOf = (expression: string, now: string, timeZone: string) => {
  vi.stubEnv("TZ", timeZone)
  return findPreset(expression)!.next(new Date(now)).toISOString()
}

test.each([
  ["* * * * *", "2027-01-11T10:30:40Z", "2027-01-11T10:31:00.000Z"],
  ["*/15 * * * *", "2027-01-11T10:30:40Z", "2027-01-11T10:45:00.000Z"],
  ["*/5 * * * *", "2027-01-11T10:31:00Z", "2027-01-11T10:35:00.000Z"],
  ["0 * * * *", "2027-01-11T23:00:00Z", "2027-01-12T00:00:00.000Z"],
  ["0 9 * * *", "2027-01-11T09:00:00Z", "2027-01-12T09:00:00.000Z"],
  ["0 18 * * *", "2027-01-11T09:00:00Z", "2027-01-11T18:00:00.000Z"],
  // 2027-01-11 is a Monday.
  ["0 9 * * 1", "2027-01-11T08:00:00Z", "2027-01-11T09:00:00.000Z"],
  ["0 9 * * 1", "2027-01-11T09:00:00Z", "2027-01-18T09:00:00.000Z"],
  ["0 9 1 * *", "2027-01-31T08:00:00Z", "2027-02-01T09:00:00.000Z"],
])("the next run of %s after %s is at %s", (expression, now, next) => {
  expect(nextOf(expression, now, "UTC")).toBe(next)
})

test.each([
  // The clocks go forward from 2:00 to 3:00.
  ["*/15 * * * *", "2027-03-28T00:50:00Z", "2027-03-28T01:00:00.000Z"],
  ["0 9 * * *", "2027-03-27T20:00:00Z", "2027-03-28T07:00:00.000Z"],
  // The clocks go back from 3:00 to 2:00, and this is the second 2:40.
  ["*/15 * * * *", "2027-10-31T01:40:00Z", "2027-10-31T01:45:00.000Z"],
  ["0 * * * *", "2027-10-31T00:40:00Z", "2027-10-31T01:00:00.000Z"],
  ["0 9 * * *", "2027-10-30T20:00:00Z", "2027-10-31T08:00:00.000Z"],
])("%s keeps its local time when the clocks change after %s", (expression, now, next) => {
  expect(nextOf(expression, now, "Europe/Berlin")).toBe(next)
})

test("the next run is later than now, even when the clocks change", () => {
  const nights = [
    "2027-03-28T00:00:00Z",
    "2027-10-31T00:00:00Z",
    "2027-04-03T15:00:00Z",
    "2027-10-02T15:00:00Z",
  ]
  for (const timeZone of ["Europe/Berlin", "Australia/Lord_Howe"]) {
    vi.stubEnv("TZ", timeZone)
    for (const night of nights) {
      for (let minute = 0; minute < 180; minute++) {
        const now = new Date(Date.parse(night) + minute * 60_000)
        for (const { next } of cronSchedulePresets) expect(next(now).getTime()).toBeGreaterThan(now.getTime())
      }
    }
  }
})

test("there is no preview of the next run for an expression that isn't a preset", () => {
  expect(previewNextRun("7 * * * *")).toBeNull()
})

test.each([
  ["7:30", "30 7 * * *"],
  [" 00：05 ", "5 0 * * *"],
  ["19.00", "0 19 * * *"],
  ["24:00", undefined],
  ["30 7 * * *", undefined],
])("the time %j becomes the daily cron expression %s", (time, expression) => {
  expect(cronOfTime(time)).toBe(expression)
})
