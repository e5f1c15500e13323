import { afterEach, expect, test, vi } from "vitest"
import type { Connection } from "../../server/connection.ts"
import { connections } from "../../server/connection.ts"
import { toolContext } from "../../testing/tool-context.ts"
import { requestApproval, resolveApproval } from "./approvals.ts"

afterEach(() => {
  vi.useRealTimers()
  connections.clear()
})

function listen() {
  const asked: { id: string; expiresAtMs: number }[] = []
  const send = (text: string) => void asked.push(JSON.parse(text).payload)
  connections.add({
    socket: { readyState: 1, OPEN: 1, send },
    client: { mode: "ui" },
  } as unknown as Connection)
  return asked
}

test("an approval request is repeated until it expires", async () => {
  vi.useFakeTimers()
  const asked = listen()
  const approval = requestApproval("Add a skill", toolContext("/"))
  const { id, expiresAtMs } = asked[0]!
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked.length).toBeGreaterThan(1)
  expect(new Set(asked.map(one => one.id))).toEqual(new Set([id]))
  expect(() => resolveApproval({ id, decision: "allow-always" })).toThrow("decision")

  // As after the computer has slept: the time is up, but the timers haven't fired yet.
  vi.setSystemTime(expiresAtMs)
  expect(() => resolveApproval({ id, decision: "allow-once" })).toThrow("no longer open")
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await approval).toBe(false)
})

test("aborting a run withdraws its approval request", async () => {
  const asked = listen()
  const stop = new AbortController()
  const approval = requestApproval("Add a skill", { ...toolContext("/"), signal: stop.signal })
  stop.abort(new Error("stopped"))
  await expect(approval).rejects.toThrow("stopped")
  await expect(requestApproval("Add another", { ...toolContext("/"), signal: stop.signal })).rejects.toThrow(
    "stopped",
  )
  expect(asked).toHaveLength(1)
  expect(() => resolveApproval({ id: asked[0]!.id, decision: "allow-once" })).toThrow("unknown")
})
