import { expect, test } from "vitest"
import type { UiTelemetryEntry } from "../../../core/ui-telemetry.ts"
import { summarizeTelemetry } from "./summarize-telemetry.ts"

const entry = (event: string, durationMs?: unknown): UiTelemetryEntry => ({
  id: 0,
  event,
  ts: "",
  count: 1,
  payload: { durationMs },
})

test("a duration that is no number counts neither as slow nor for the mean", () => {
  const durations = [799, 800, "900", Number.NaN, undefined]
  expect(summarizeTelemetry(durations.map(duration => entry("a", duration)))).toEqual({
    errorCount: 0,
    slowCount: 1,
    events: [{ event: "a", count: 5, errorCount: 0, slowCount: 1, totalDuration: 1599, timedCount: 2 }],
  })
})

test("an error is told by the name of its event", () => {
  const names = ["a_error", "request_error_b", "error", "a_errors"]
  expect(summarizeTelemetry(names.map(name => entry(name))).errorCount).toBe(2)
})

test("the twelve most frequent events are listed, among equals those that came first", () => {
  const names = [..."abcdefghijklm", "m", "c"]
  const { events } = summarizeTelemetry(names.map(name => entry(name)))
  expect(events.map(({ event }) => event).join("")).toBe("cmabdefghijk")
})
