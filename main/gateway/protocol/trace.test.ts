import { expect, it } from "vitest"
import { chooseProtocolVersion } from "./protocol-version.ts"
import { redactTraceValue, summarizeGatewayFrame } from "./trace.ts"

it("no secret reaches the trace, and the frame itself keeps them", () => {
  const frame = { auth: { token: "t" }, apiKey: "k", list: [{ Cookie: "c", name: "n" }] }
  const untouched = structuredClone(frame)
  expect(redactTraceValue(frame)).toEqual({
    auth: { token: "[redacted]" },
    apiKey: "[redacted]",
    list: [{ Cookie: "[redacted]", name: "n" }],
  })
  expect(frame).toEqual(untouched)
})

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

it.for<[version: string, protocol: number]>([
  ["2026.5.19", 3],
  ["2026.5.20-beta.1", 4],
  ["2026.10.1", 4],
  ["2026.5", 3],
  ["v2026.7.1", 3],
])("the gateway version %s speaks protocol %i", ([version, protocol]) => {
  expect(chooseProtocolVersion(version)).toBe(protocol)
})
