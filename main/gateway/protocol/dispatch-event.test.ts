import { EventEmitter } from "node:events"
import { describe, expect, it } from "vitest"
import { dispatchGatewayEvent, dispatchGatewayNotification } from "./dispatch-event.ts"
import type { GatewayEmitter, GatewayManagerEvents } from "./manager-events.ts"
import { normalizeAgentEvent } from "./normalize-agent-event.ts"

const names: (keyof GatewayManagerEvents)[] = [
  "error",
  "notification",
  "chat:message",
  "chat:admission",
  "chat:runtime-event",
  "chat:cron-result",
  "channel:status",
  "gateway:ready",
  "gateway:health",
  "gateway:presence",
]

function emittedBy(act: (manager: GatewayEmitter) => void) {
  const manager: GatewayEmitter = new EventEmitter()
  const emitted: string[] = []
  for (const name of names) manager.on(name, () => emitted.push(name))
  act(manager)
  return emitted
}

const run = { runId: "r1", sessionKey: "agent:main:main" }
const ended = { ...run, stream: "lifecycle", data: { phase: "done" } }
const admission = {
  idempotencyKey: "k",
  runId: "r1",
  sessionKey: "s",
  state: "queued",
  sequence: 1,
  acceptedAt: 0,
  updatedAt: 5,
}

it.for<[event: string, payload: unknown, emitted: string[]]>([
  ["tick", {}, []],
  ["chat", {}, ["chat:message"]],
  ["channel.status", {}, ["channel:status"]],
  ["ready", {}, ["gateway:ready"]],
  ["health", {}, ["gateway:health"]],
  ["something.new", {}, ["notification"]],
  ["agent", ended, ["chat:runtime-event", "notification"]],
  ["agent", { stream: "thinking", data: { text: "no run" } }, ["notification"]],
  [
    "agent",
    { ...ended, sessionKey: "agent:main:cron:job-1" },
    ["chat:runtime-event", "chat:cron-result", "notification"],
  ],
  [
    "agent",
    { ...ended, sessionKey: "agent:main:cron:job-1", data: { phase: "done", origin: "acp" } },
    ["chat:runtime-event", "notification"],
  ],
  ["agent", { ...ended, sessionKey: "agent:main:cron:job-1:run:x" }, ["chat:runtime-event", "notification"]],
  ["chat.admission", admission, ["chat:admission", "notification"]],
  ["chat.admission", { ...admission, sequence: 1.5 }, ["notification"]],
  ["chat.admission", { ...admission, reason: "bored" }, ["notification"]],
])("the event %s with the payload %o reaches the right listeners", ([event, payload, emitted]) => {
  expect(emittedBy(manager => dispatchGatewayEvent(manager, event, payload))).toEqual(emitted)
})

it("an older gateway's notification is emitted twice: unchanged, and as the current event", () => {
  const eventsOf = (method: string, params: unknown) =>
    emittedBy(manager => dispatchGatewayNotification(manager, { method, params }))
  expect(eventsOf("error", {})).toEqual(["notification", "error"])
  expect(eventsOf("message.received", {})).toEqual(["notification", "chat:message"])
  expect(eventsOf("agent", ended)).toEqual(["notification", "chat:runtime-event"])
})

describe("a raw agent event", () => {
  const tool = { toolCallId: "t", name: "exec" }

  it.for<[what: string, stream: string, data: unknown, record: object | undefined]>([
    ["a start without a time", "lifecycle", { phase: "start" }, { type: "run.started" }],
    [
      "an aborted run, without its liveness",
      "lifecycle",
      { phase: "cancelled", livenessState: "x", canContinue: true },
      { type: "run.ended", status: "aborted", canContinue: true },
    ],
    [
      "a text with a blank delta and blank media",
      "assistant",
      { text: "hi", delta: "  ", mediaUrls: [""] },
      { type: "assistant.delta", text: "hi", mediaUrls: [] },
    ],
    ["a tool without a name", "tool", { phase: "start", toolCallId: "t" }, undefined],
    [
      "the progress of a process",
      "tool",
      { ...tool, phase: "update", partialResult: { details: { running: true, outputCursor: "no" } } },
      {
        type: "tool.updated",
        ...tool,
        partialResult: { details: { running: true, outputCursor: "no" } },
        running: true,
      },
    ],
    [
      "evidence without a value",
      "task_runtime",
      { type: "run.completed", eventId: "e", evidence: [{ kind: "test" }] },
      undefined,
    ],
    [
      "a string instead of a boolean",
      "task_runtime",
      { type: "run.verification_completed", passed: "true", failures: [] },
      undefined,
    ],
    ["an inherited property as the stream", "constructor", {}, undefined],
  ])("is converted, or ignored if it is invalid: %s", ([, stream, data, record]) => {
    expect(normalizeAgentEvent({ ...run, stream, data })).toEqual(record && { ...run, ...record })
  })

  it("without data is read from its own fields, and names the run that it resumes", () => {
    const event = { ...run, stream: "lifecycle", phase: "failed", sourceRunId: "r0" }
    expect(normalizeAgentEvent(event)).toEqual({
      ...run,
      type: "run.ended",
      status: "error",
      resumedFromRunId: "r0",
    })
  })
})
