import { expect, test } from "vitest"
import { isDue, lastTime, nextTime, type Schedule } from "./schedule.ts"

const hour = 60 * 60_000
const at = (time: string) => Date.parse(time)
const daily = { kind: "cron", expr: "30 2 * * *" } as const

test.each([
  ["Europe/Berlin", "30 2", "2027-03-27T12:00Z", ["2027-03-28T01:00Z", "2027-03-29T00:30Z"]],
  ["Europe/Berlin", "30 2", "2027-10-30T12:00Z", ["2027-10-31T00:30Z", "2027-11-01T01:30Z"]],
  ["America/New_York", "30 2", "2027-03-13T12:00Z", ["2027-03-14T07:00Z", "2027-03-15T06:30Z"]],
  ["America/New_York", "30 1", "2027-11-06T12:00Z", ["2027-11-07T05:30Z", "2027-11-08T06:30Z"]],
])(
  "when the clocks change in %s, a task at %s after %s runs once each night",
  (tz, time, start, expected) => {
    const schedule = { kind: "cron", expr: `${time} * * *`, tz } as const
    const first = nextTime(schedule, at(start))!
    expect([first, nextTime(schedule, first)]).toEqual(expected.map(at))
  },
)

test.each<[Schedule, string]>([
  [{ kind: "cron", expr: "0 9 31 2 *" }, 'The schedule "0 9 31 2 *" never comes'],
  [{ kind: "cron", expr: "0 25 * * *" }, '"0 25 * * *" is no schedule: Invalid value for hour: 25'],
  [{ kind: "cron", expr: "mondays" }, '"mondays" is no schedule: it takes five parts, such as "30 7 * * *"'],
  [{ kind: "cron", expr: "0 9 * * *", tz: "Mars/Base" }, "Unknown time zone: Mars/Base"],
  [{ kind: "at", at: "soon" }, '"soon" is no time'],
])("the schedule %o is refused", (schedule, message) => {
  expect(() => nextTime(schedule, 0)).toThrow(message)
})

test("a task that starts at the exact time isn't late", () => {
  const due = at("2027-01-05T02:30Z")
  expect(lastTime({ ...daily, tz: "UTC" }, due)).toBe(due)
})

test.each<[string, Schedule, missed: string, now: string, expected: boolean]>([
  ["one that isn't due yet", { ...daily, tz: "UTC" }, "2027-01-05T02:30Z", "2027-01-05T02:29Z", false],
  [
    "a daily one, last missed a few hours ago",
    { ...daily, tz: "UTC" },
    "2027-01-02T02:30Z",
    "2027-01-05T09:00Z",
    true,
  ],
  [
    "a weekly one, missed before the weekend",
    { kind: "cron", expr: "0 18 * * 5", tz: "UTC" },
    "2027-01-08T18:00Z",
    "2027-01-11T08:00Z",
    true,
  ],
  [
    "a weekly one, missed four days ago",
    { kind: "cron", expr: "0 9 * * 1", tz: "UTC" },
    "2027-01-04T09:00Z",
    "2027-01-08T09:00Z",
    false,
  ],
  [
    "one with an interval of five days, missed three days ago",
    { kind: "every", everyMs: 120 * hour, anchorMs: at("2027-01-01T00:00Z") },
    "2027-01-01T00:00Z",
    "2027-01-04T12:00Z",
    false,
  ],
  [
    "a one-time task, missed a month ago",
    { kind: "at", at: "2027-01-01T09:00Z" },
    "2027-01-01T09:00Z",
    "2027-02-01T09:00Z",
    true,
  ],
])("whether a missed task still runs: %s", (_, schedule, missed, now, expected) => {
  expect(isDue(schedule, at(missed), at(now))).toBe(expected)
})
