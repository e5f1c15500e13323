import { afterEach, beforeEach, expect, it, vi } from "vitest"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { type RecoveryOptions, RunRecoveryCoordinator } from "./run-recovery.ts"

const sessionKey = "agent:main:main"
const ready: GatewayStatus = { state: "running", gatewayReady: true, port: 18789 }
const accepted = { accepted: true, state: "recovering" }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Follows one prompt. `heard` has what the page is sent, as "state reason", and `asked` the calls to the gateway. */
function follow(answers: unknown[] = [], options: Partial<RecoveryOptions> = {}) {
  const heard: string[] = []
  const asked: unknown[] = []
  const settled: string[] = []
  const coordinator = new RunRecoveryCoordinator({
    gateway: {
      async rpc(_method, params) {
        asked.push(params)
        const answer = answers.shift()
        if (answer instanceof Error) throw answer
        return answer
      },
    },
    isGatewayAlive: async () => true,
    reloadSession: async () => {},
    emitRecovery: ({ state, reason }) => void heard.push(reason ? `${state} ${reason}` : state),
    onSettled: ({ messageId }) => void settled.push(messageId),
    ...options,
  })
  coordinator.registerPrompt({ sessionKey, generation: 1, messageId: "m1", workspaceRoot: "/w", cwd: "/w" })
  return { coordinator, heard, asked, settled }
}

const event = (type: string, fields: object = {}) =>
  ({ type, runId: "m1", sessionKey, ...fields }) as unknown as RuntimeEvent
const cutOff = event("run.ended", { status: "error", stopReason: "length" })
const settle = () => vi.advanceTimersByTimeAsync(0)

const runs: [name: string, events: RuntimeEvent[], heard: string[]][] = [
  ["a normal end", [event("run.ended", { status: "completed" })], ["terminal"]],
  ["a named end", [event("run.ended", { status: "completed", stopReason: "stop" })], ["terminal stop"]],
  ["a failure", [event("run.ended", { status: "error", error: "no model" })], ["terminal no model"]],
  ["a stop", [event("run.cancelled", { reason: "user" })], ["terminal user"]],
  ["a block", [event("run.blocked", { reason: "login" })], ["blocked login"]],
  [
    "a lost connection to a gateway that works on",
    [event("run.ended", { status: "aborted", recoveryReason: "gateway_interrupted" })],
    [],
  ],
  ["another run", [event("run.ended", { runId: "m0", status: "completed" })], []],
  ["a cut-off", [cutOff], ["recovering length_truncated"]],
  [
    "a cut-off in a tool",
    [event("tool.started", { toolCallId: "t" }), cutOff],
    ["blocked length_recovery_unsafe"],
  ],
  [
    "a cut-off after a tool",
    [event("tool.started", { toolCallId: "t" }), event("tool.completed", { toolCallId: "t" }), cutOff],
    ["recovering length_truncated"],
  ],
  [
    "a cut-off beside a process",
    [event("tool.updated", { processSessionId: "p", running: true }), cutOff],
    ["blocked length_recovery_unsafe"],
  ],
  [
    "a cut-off after a decided question",
    [
      event("approval.updated", { itemId: "a", status: "pending" }),
      event("approval.updated", { itemId: "a", status: "Approved" }),
      cutOff,
    ],
    ["recovering length_truncated"],
  ],
]

it.each(runs)("tells the page of %s", (_name, events, expected) => {
  const { coordinator, heard } = follow()
  for (const one of events) coordinator.recordRuntimeEvent(one)
  expect(heard).toEqual(expected)
})

const answers: [answers: unknown[], end: string, calls: number][] = [
  [[{ state: "unsafe" }], "blocked recovery_unsafe", 1],
  [[{ state: "already_terminal" }], "terminal already_terminal", 1],
  [[{ state: "not_found" }, { state: "not_found" }], "blocked recovery_not_found", 2],
  [[{ accepted: false }, { accepted: false }], "blocked recovery_rejected", 2],
  [[new Error("no answer"), new Error("no answer")], "blocked recovery_failed: no answer", 2],
  [[{ state: "not_found" }, accepted], "recovering ECONNRESET", 2],
]

it.each(answers)("after a lost connection and the answers %j", async (given, end, calls) => {
  const { coordinator, heard, asked, settled } = follow([...given])
  expect(coordinator.markTransportFailure(sessionKey, new Error("ECONNRESET"))).toMatchObject({
    state: "recovering",
    reason: "ECONNRESET",
  })
  await settle()
  expect(asked).toEqual([])
  coordinator.recordGatewayStatus(ready)
  await settle()
  coordinator.recordGatewayStatus(ready)
  await settle()
  expect(heard.at(-1)).toBe(end)
  expect(asked).toHaveLength(calls)
  expect(asked[0]).toEqual({ sessionKey, runId: "m1", reason: "finalization_stalled", attempt: 1 })
  expect(settled).toEqual(end.startsWith("recovering") ? [] : ["m1"])
})

it("follows the run that carries on the lost one, and finds it again after a second loss", async () => {
  const { coordinator, heard, asked } = follow([accepted, accepted])
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  coordinator.recordRuntimeEvent(event("run.started", { runId: "m2", resumedFromRunId: "m1" }))
  coordinator.markConnectionLost(new Error("lost again"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  expect(asked.at(-1)).toMatchObject({ runId: "m2", attempt: 1 })
  coordinator.recordRuntimeEvent(event("run.started", { runId: "m2" }))
  coordinator.recordRuntimeEvent(event("run.ended", { runId: "m2", status: "completed" }))
  expect(heard).toEqual(["recovering lost", "running", "recovering lost again", "running", "terminal"])
})

it("spends no try on a gateway whose end isn't known yet", async () => {
  const isThere = [false, true]
  const { coordinator, asked } = follow([accepted], { isGatewayAlive: async () => isThere.shift()! })
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  expect(asked).toEqual([])
  coordinator.recordGatewayStatus(ready)
  await settle()
  expect(asked).toMatchObject([{ attempt: 1 }])
})

it("a start that is told only after the loss ends no recovery", async () => {
  const reload = Promise.withResolvers<void>()
  const { coordinator, heard, asked } = follow([accepted], { reloadSession: () => reload.promise })
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  coordinator.recordRuntimeEvent(event("run.started"))
  reload.resolve()
  await settle()
  expect(asked).toHaveLength(1)
  coordinator.recordRuntimeEvent(event("run.started"))
  expect(heard).toEqual(["recovering lost", "running"])
})

it("gives up when an accepted recovery never begins", async () => {
  const { coordinator, heard } = follow([accepted])
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await vi.advanceTimersByTimeAsync(89_000)
  expect(heard).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect(heard.at(-1)).toBe("terminal recovery_deadline_exceeded")
})

it("drops the attempt of a recovery that is cancelled, and leaves a running prompt alone", async () => {
  const signals: AbortSignal[] = []
  const reloadSession = (_: unknown, signal: AbortSignal) => {
    signals.push(signal)
    return new Promise<void>(() => {})
  }
  const { coordinator, heard, asked } = follow([], { reloadSession })
  coordinator.cancel(sessionKey)
  expect(heard).toEqual([])
  coordinator.markTransportFailure(sessionKey, new Error("lost"))
  coordinator.recordGatewayStatus(ready)
  await settle()
  coordinator.cancel(sessionKey)
  expect(signals.map(signal => signal.aborted)).toEqual([true])
  expect(heard.at(-1)).toBe("terminal cancelled")
  expect(asked).toEqual([])
})
