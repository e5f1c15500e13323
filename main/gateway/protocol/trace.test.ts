/*
 * Checks that redaction masks secret keys in nested objects and lists without touching its input,
 * and that odd frames still get a summary.
 */
import { expect, it } from "vitest"
import { redactTraceValue, summarizeGatewayFrame } from "./trace.ts"

it("the trace contains no secrets, and the traced frame isn't changed", () => {
  const frame = { auth: { token: "t" }, apiKey: "k", list: [{ Cookie: "c", name: "n" }] }
  // Needs a deep copy: a second reference to the frame would change along with it and hide a
  // mutation.
  const untouched = structuredClone(frame)
  expect(redactTraceValue(frame)).toEqual({
    auth: { token: "[redacted]" },
    apiKey: "[redacted]",
    list: [{ Cookie: "[redacted]", name: "n" }],
  })
  expect(frame).toEqual(untouched)
})

// Without `ok`, the presence of `error` decides, and even an empty object counts as one.
it.for<[frame: unknown, summary: string]>([
  [{ type: "req", id: "1" }, "req id=1 method=-"],
  [{ type: "res", id: "1" }, "res id=1 ok=true"],
  [{ type: "res", id: "1", error: {} }, "res id=1 ok=false"],
  [{ type: "event" }, "event -"],
  [{ method: "agent" }, "jsonrpc method=agent"],
  [{}, "unknown gateway frame"],
  [5, "number"],
  [null, "object"],
])("%o is summarised as %s", ([frame, summary]) => {
  expect(summarizeGatewayFrame(frame)).toBe(summary)
})
