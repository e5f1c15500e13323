import { afterEach, beforeEach, expect, it, vi } from "vitest"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { type RecoveryOptions, RunRecoveryCoordinator } from "./run-recovery.ts"

const sessionKey = "agent:main:main"
const ready: GatewayStatus = { state: "running", gatewayReady: true, port: 18789 }
const accepted = { accepted: true, state: "recovering" }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Follows one prompt. `states` has what the page is sent, as "state reason", `requests` the calls to the gateway. */
function follow(answers: unknown[] = [], options: Partial<RecoveryOptions> = {}) {
  const states: string[] = []
  const requests: unknown[] = []
  const settled: string[] = []
  const coordinator = new RunRecoveryCoordinator({
    gateway: {
      async rpc(_method, params) {
        requests.push(params)
        const response = answers.shift()
        if (response instanceof Error) throw response
        return response
      },
    },
    isGatewayAlive: async () => true,
    reloadSession: async () => {},
    emitRecovery: ({ state, reason }) => void states.push(reason ? `${state} ${reason}` : state),
    onSettled: ({ messageId }) => void settled.push(messageId),
    ...options,
  })
  coordinator.registerPrompt({ sessionKey, generation: 1, messageId: "m1", workspaceRoot: "/w", cwd: "/w" })
  return { coordinator, states, requests, settled }
}

const event = (type: string, fields: object = {}) =>
  ({ type, runId: "m1", sessionKey, ...fields }) as unknown as RuntimeEvent
const cutOff = event("run.ended", { status: "error", stopReason: "length" })
const settle = () => vi.advanceTimersByTimeAsync(0)

const runs: [name: string, events: RuntimeEvent[], states: string[]][] = [
  ["a normal end", [event("run.ended", { status: "completed" })], ["terminal"]],
  [
    "an end with a reason",
    [event("run.ended", { status: "completed", stopReason: "stop" })],
    ["terminal stop"],
  ],
  ["a failed run", [event("run.ended", { status: "error", error: "no model" })], ["terminal no model"]],
  ["a cancelled run", [event("run.cancelled", { reason: "user" })], ["terminal user"]],
  ["a blocked run", [event("run.blocked", { reason: "login" })], ["blocked login"]],
  [
    "a lost connection to a gateway that is still running",
    [event("run.ended", { status: "aborted", recoveryReason: "gateway_interrupted" })],
    [],
  ],
  ["the end of another run", [event("run.ended", { runId: "m0", status: "completed" })], []],
  ["a truncated reply", [cutOff], ["recovering length_truncated"]],
  [
    "a reply truncated while a tool is running",
    [event("tool.started", { toolCallId: "t" }), cutOff],
    ["blocked length_recovery_unsafe"],
  ],
  [
    "a reply truncated after a tool",
    [event("tool.started", { toolCallId: "t" }), event("tool.completed", { toolCallId: "t" }), cutOff],
    ["recovering length_truncated"],
  ],
  [
    "a reply truncated while a process is running",
    [event("tool.updated", { processSessionId: "p", running: true }), cutOff],
    ["blocked length_recovery_unsafe"],
  ],
  [
    "a reply truncated after an answered question",
    [
      event("approval.updated", { itemId: "a", status: "pending" }),
      event("approval.updated", { itemId: "a", status: "Approved" }),
      cutOff,
    ],
    ["recovering length_truncated"],
  ],
]

it.each(runs)("the page gets the recovery states that belong to %s", (_name, events, expected) => {
  const { coordinator, states } = follow()
  for (const one of events) coordinator.recordRuntimeEvent(one)
  expect(states).toEqual(expected)
})

const responses: [responses: unknown[], end: string, calls: number][] = [
  [[{ state: "unsafe" }], "blocked recovery_unsafe", 1],
  [[{ state: "already_terminal" }], "terminal already_terminal", 1],
  [[{ state: "not_found" }, { state: "not_found" }], "blocked recovery_not_found", 2],
  [[{ accepted: false }, { accepted: false }], "blocked recovery_rejected", 2],
  [[new Error("no answer"), new Error("no answer")], "blocked recovery_failed: no answer", 2],
  [[{ state: "not_found" }, accepted], "recovering ECONNRESET", 2],
]

it.each(responses)(
  "the recovery of a lost connection follows the gateway's responses %j",
  async (given, end, calls) => {
    const { coordinator, states, requests, settled } = follow([...given])
    expect(coordinator.markTransportFailure(sessionKey, new Error("ECONNRESET"))).toMatchObject({
      state: "recovering",
      reason: "ECONNRESET",
    })
    await settle()
    expect(requests).toEqual([])
    coordinator.recordGatewayStatus(ready)
    await settle()
    coordinator.recordGatewayStatus(ready)
    await settle()
    expect(states.at(-1)).toBe(end)
    expect(requests).toHaveLength(calls)
    expect(requests[0]).toEqual({ sessionKey, runId: "m1", reason: "finalization_stalled", attempt: 1 })
    expect(settled).toEqual(end.startsWith("recovering") ? [] : ["m1"])
  },
)

it("a recovery follows the run that resumes the lost one, also through a second loss", async () => {
  const { coordinator, states, requests } = follow([accepted, accepted])
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  coordinator.recordRuntimeEvent(event("run.started", { runId: "m2", resumedFromRunId: "m1" }))
  coordinator.markConnectionLost(new Error("lost again"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  expect(requests.at(-1)).toMatchObject({ runId: "m2", attempt: 1 })
  coordinator.recordRuntimeEvent(event("run.started", { runId: "m2" }))
  coordinator.recordRuntimeEvent(event("run.ended", { runId: "m2", status: "completed" }))
  expect(states).toEqual(["recovering lost", "running", "recovering lost again", "running", "terminal"])
})

it("no recovery attempt is used up while the gateway doesn't respond", async () => {
  const isThere = [false, true]
  const { coordinator, requests } = follow([accepted], { isGatewayAlive: async () => isThere.shift()! })
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  expect(requests).toEqual([])
  coordinator.recordGatewayStatus(ready)
  await settle()
  expect(requests).toMatchObject([{ attempt: 1 }])
})

it("a stale start event doesn't end a recovery, neither after the first loss nor after another", async () => {
  const reloads = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  const pending = reloads.map(({ promise }) => promise)
  const reloadSession = () => pending.shift()!
  const { coordinator, states, requests } = follow([accepted, accepted], { reloadSession })
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  for (const [index, reload] of reloads.entries()) {
    if (index > 0) coordinator.markConnectionLost(new Error("lost again"))
    coordinator.recordGatewayStatus(ready)
    await settle()
    coordinator.recordRuntimeEvent(event("run.started"))
    reload.resolve()
    await settle()
    expect(requests).toHaveLength(index + 1)
    coordinator.recordRuntimeEvent(event("run.started"))
  }
  expect(states).toEqual(["recovering lost", "running", "recovering lost again", "running"])
})

it("a recovery that the gateway accepts but never starts ends after 90 seconds", async () => {
  const { coordinator, states } = follow([accepted])
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await vi.advanceTimersByTimeAsync(89_000)
  expect(states).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect(states.at(-1)).toBe("terminal recovery_deadline_exceeded")
})

it("cancelling aborts the attempt of a recovery, and does nothing to a running prompt", async () => {
  const signals: AbortSignal[] = []
  const reloadSession = (_: unknown, signal: AbortSignal) => {
    signals.push(signal)
    return new Promise<void>(() => {})
  }
  const { coordinator, states, requests } = follow([], { reloadSession })
  coordinator.cancel(sessionKey)
  expect(states).toEqual([])
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  coordinator.cancel(sessionKey)
  expect(signals.map(signal => signal.aborted)).toEqual([true])
  expect(states.at(-1)).toBe("terminal cancelled")
  expect(requests).toEqual([])
})
