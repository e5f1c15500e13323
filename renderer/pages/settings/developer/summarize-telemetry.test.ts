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

test("an invalid duration counts neither as slow nor for the average", () => {
  const durations = [799, 800, "900", Number.NaN, undefined]
  expect(summarizeTelemetry(durations.map(duration => entry("a", duration)))).toEqual({
    errorCount: 0,
    slowCount: 1,
    events: [{ event: "a", count: 5, errorCount: 0, slowCount: 1, totalDuration: 1599, timedCount: 2 }],
  })
})

test("errors are recognised by the event's name", () => {
  const names = ["a_error", "request_error_b", "error", "a_errors"]
  expect(summarizeTelemetry(names.map(name => entry(name))).errorCount).toBe(2)
})

test("the twelve most frequent events are listed, with ties in the order of their first event", () => {
  const names = [..."abcdefghijklm", "m", "c"]
  const { events } = summarizeTelemetry(names.map(name => entry(name)))
  expect(events.map(({ event }) => event).join("")).toBe("cmabdefghijk")
})
