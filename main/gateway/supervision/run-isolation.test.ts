import { expect, it } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { type IsolationActions, RunIsolationSupervisor } from "./run-isolation.ts"

const second = 1000
const timings = { runStall: 180 * second, runRecoveryGrace: 90 * second, runTerminalGrace: 30 * second }
const refuse = async () => {
  throw new Error("no answer")
}

/** A supervisor that records its actions. Its gateway accepts every call, unless `answers` says otherwise. */
function supervise(answers: Partial<IsolationActions> = {}) {
  const done: string[] = []
  const tell =
    (name: string, act: () => Promise<unknown> = async () => {}) =>
    () => {
      done.push(name)
      return act()
    }
  const supervisor = new RunIsolationSupervisor(
    {
      recoverRun: tell("recover", answers.recoverRun as never),
      abortRun: tell("abort", answers.abortRun as never),
      reconnectGateway: tell("reconnect", answers.reconnectGateway ?? (async () => true)) as never,
      onReconnectFailed: () => void done.push("restart"),
      onEnd: ({ reason, partialOutput }) =>
        void done.push(partialOutput ? `${reason}: ${partialOutput}` : reason),
    },
    timings,
  )
  let now = 0
  const hear = (type: string, fields: object = {}) =>
    supervisor.record({ type, runId: "r1", sessionKey: "s1", ...fields } as unknown as RuntimeEvent, now)
  const sweepAt = async (seconds: number) => {
    now = seconds * second
    await supervisor.sweep(now)
    return done.splice(0)
  }
  return { supervisor, hear, sweepAt, done }
}

const said = (text: string) => ["assistant.delta", { text }] as const
const tool = { toolCallId: "t1", name: "process" }
const report = (effectiveProgress: boolean) =>
  ["tool.updated", { ...tool, processSessionId: "p1", effectiveProgress }] as const

const silences: [what: string, events: (readonly [string, object?])[], done: string[]][] = [
  ["nothing", [], ["recover"]],
  ["thoughts", [["thinking.delta", { text: "Hm" }]], ["recover"]],
  ["new text", [said("One"), said("Two")], []],
  ["the same text again", [said("One"), said("One")], ["recover"]],
  [
    "a tool at work",
    [
      ["tool.started", tool],
      ["tool.updated", tool],
    ],
    [],
  ],
  ["a process that gets on", [report(false), report(true)], []],
  ["a process that hangs", [report(false), report(false)], ["recover"]],
  ["a command at work", [["command.output"]], []],
  ["a question", [["approval.updated", { status: "pending" }]], []],
  ["its end", [["run.completed"], ["thinking.delta"]], []],
]

it.each(silences)("after three minutes of %s", async (_what, [first, ...later], expected) => {
  const { hear, sweepAt } = supervise()
  hear("run.started")
  if (first) hear(...first)
  expect(await sweepAt(179)).toEqual([])
  for (const event of later) hear(...event)
  expect(await sweepAt(180)).toEqual(expected)
})

it("aborts a run that can't be woken, and ends it when its end is never told", async () => {
  const { hear, sweepAt } = supervise()
  hear("run.started")
  hear("assistant.delta", { delta: "Half a " })
  hear("assistant.delta", { delta: "word" })
  expect(await sweepAt(180)).toEqual(["recover"])
  expect(await sweepAt(269)).toEqual([])
  expect(await sweepAt(270)).toEqual(["abort"])
  expect(await sweepAt(299)).toEqual([])
  expect(await sweepAt(300)).toEqual(["abort_terminal_timeout: Half a word"])
  hear("thinking.delta")
  expect(await sweepAt(900)).toEqual([])
})

it("leaves a run alone that the gateway says is going", async () => {
  const { hear, sweepAt } = supervise()
  hear("run.started")
  for (let at = 180; at <= 900; at += 30) {
    expect(await sweepAt(at)).toEqual(at === 180 ? ["recover"] : [])
    if (at % 60 === 0) hear("run.started")
  }
})

it("asks once, however long the answer takes", async () => {
  const answer = Promise.withResolvers<void>()
  const { hear, sweepAt, supervisor, done } = supervise({ recoverRun: () => answer.promise })
  hear("run.started")
  const sweep = sweepAt(180)
  hear("thinking.delta")
  await supervisor.sweep(210 * second)
  expect(done).toEqual(["recover"])
  answer.resolve()
  await sweep
  expect(await sweepAt(271)).toEqual(["abort"])
})

it("ends a run whose abort fails", async () => {
  const { hear, sweepAt } = supervise({ abortRun: refuse })
  hear("run.started")
  await sweepAt(180)
  expect(await sweepAt(270)).toEqual(["abort", "abort_unacknowledged"])
})

it("tries a new connection when the gateway doesn't answer, and then a new gateway", async () => {
  const connected = supervise({ recoverRun: refuse })
  connected.hear("run.started")
  expect(await connected.sweepAt(180)).toEqual(["recover", "reconnect", "abort", "run_recovery_failed"])

  const lost = supervise({ recoverRun: refuse, reconnectGateway: refuse })
  lost.hear("run.started")
  await expect(lost.sweepAt(180)).rejects.toThrow("no answer")
  lost.done.length = 0
  expect(await lost.sweepAt(210)).toEqual(["recover", "reconnect", "restart", "run_recovery_failed"])
})

it("does nothing more for a run that was interrupted while it asked", async () => {
  const { hear, sweepAt, supervisor, done } = supervise({
    async recoverRun() {
      supervisor.interruptAll()
      throw new Error("Gateway stopped")
    },
  })
  hear("run.started")
  await expect(sweepAt(180)).rejects.toThrow("Gateway stopped")
  expect(done).toEqual(["recover", "gateway_interrupted"])
})
