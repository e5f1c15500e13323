import { expect, it } from "vitest"
import { recordRendererTrace } from "./renderer-trace.ts"
import { redactTraceDetail } from "./trace-redaction.ts"
import { appendAcpTrace, snapshotAcpTrace } from "./trace-ring.ts"

it.each([
  [
    { Authorization: "x", nested: { apiKey: "y", ok: 1 } },
    { Authorization: "[redacted]", nested: { apiKey: "[redacted]", ok: 1 } },
  ],
  [`send with Bearer ${"a1B2".repeat(5)}`, "send with Bearer [redacted]"],
  ["No bearer secret and no sk-our-own-key", "No bearer [redacted] and no [redacted]"],
  ["x".repeat(305), `${"x".repeat(300)}...[truncated 5 chars]`],
  [
    Array.from({ length: 25 }, () => 1),
    { type: "array", length: 25, items: Array.from({ length: 20 }, () => 1) },
  ],
  [{ a: { b: { c: { d: { e: 1 } } } } }, { a: { b: { c: { d: "[max-depth]" } } } }],
])("the trace redacts secrets and truncates large values in %j", (value, expected) => {
  expect(redactTraceDetail(value)).toEqual(expected)
})

it("the trace keeps the last 500 entries, and continues to count", () => {
  for (let count = 0; count < 1200; count++) appendAcpTrace({ source: "main", event: "x".repeat(130) })
  const { size, entries } = snapshotAcpTrace()
  expect(size).toBe(500)
  expect(entries).toHaveLength(500)
  expect(entries.at(-1)!.seq - entries[0]!.seq).toBe(499)
  expect(entries[0]!.event).toHaveLength(120)
})

it("the page's own entries are traced without file paths", () => {
  const details = { matchedCount: 1, path: "/secret.txt" }
  expect(
    recordRendererTrace({ event: " brantlix-media:turn-matched ", generation: Number.NaN, details }),
  ).toEqual({
    success: true,
  })
  expect(snapshotAcpTrace().entries.at(-1)).toEqual({
    seq: expect.any(Number),
    timestamp: expect.any(String),
    source: "renderer",
    event: "brantlix-media:turn-matched",
    direction: "projection",
    details: { matchedCount: 1 },
  })
  for (const payload of [undefined, [], { event: "  " }]) {
    expect(recordRendererTrace(payload)).toEqual({ success: false, error: "Invalid ACP trace payload" })
  }
})
