import { expect, it } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { type IsolationActions, RunIsolationSupervisor } from "./run-isolation.ts"

const second = 1000
const timings = { runStall: 180 * second, runRecoveryGrace: 90 * second, runTerminalGrace: 30 * second }
const refuse = async () => {
  throw new Error("no answer")
}

/** A supervisor that records its actions. Its gateway accepts every call, unless `responses` says otherwise. */
function supervise(responses: Partial<IsolationActions> = {}) {
  const done: string[] = []
  const recordCall =
    (name: string, act: () => Promise<unknown> = async () => {}) =>
    () => {
      done.push(name)
      return act()
    }
  const supervisor = new RunIsolationSupervisor(
    {
      recoverRun: recordCall("recover", responses.recoverRun as never),
      abortRun: recordCall("abort", responses.abortRun as never),
      reconnectGateway: recordCall("reconnect", responses.reconnectGateway ?? (async () => true)) as never,
      onReconnectFailed: () => void done.push("restart"),
      onEnd: ({ reason, partialOutput }) =>
        void done.push(partialOutput ? `${reason}: ${partialOutput}` : reason),
    },
    timings,
  )
  let now = 0
  const record = (type: string, fields: object = {}) =>
    supervisor.record({ type, runId: "r1", sessionKey: "s1", ...fields } as unknown as RuntimeEvent, now)
  const sweepAt = async (seconds: number) => {
    now = seconds * second
    await supervisor.sweep(now)
    return done.splice(0)
  }
  return { supervisor, record, sweepAt, done }
}

const replyText = (text: string) => ["assistant.delta", { text }] as const
const tool = { toolCallId: "t1", name: "process" }
const report = (effectiveProgress: boolean) =>
  ["tool.updated", { ...tool, processSessionId: "p1", effectiveProgress }] as const

const silences: [what: string, events: (readonly [string, object?])[], done: string[]][] = [
  ["silence", [], ["recover"]],
  ["reasoning", [["thinking.delta", { text: "Hm" }]], ["recover"]],
  ["new text", [replyText("One"), replyText("Two")], []],
  ["repeated text", [replyText("One"), replyText("One")], ["recover"]],
  [
    "a running tool",
    [
      ["tool.started", tool],
      ["tool.updated", tool],
    ],
    [],
  ],
  ["a process that makes progress", [report(false), report(true)], []],
  ["a process without progress", [report(false), report(false)], ["recover"]],
  ["a running command", [["command.output"]], []],
  ["an open question", [["approval.updated", { status: "pending" }]], []],
  ["reasoning after its end", [["run.completed"], ["thinking.delta"]], []],
]

it.each(silences)(
  "whether a run is recovered after three minutes of %s",
  async (_what, [first, ...later], expected) => {
    const { record, sweepAt } = supervise()
    record("run.started")
    if (first) record(...first)
    expect(await sweepAt(179)).toEqual([])
    for (const event of later) record(...event)
    expect(await sweepAt(180)).toEqual(expected)
  },
)

it("a run that can't be recovered is aborted, and ended if its end isn't reported", async () => {
  const { record, sweepAt } = supervise()
  record("run.started")
  record("assistant.delta", { delta: "Half a " })
  record("assistant.delta", { delta: "word" })
  expect(await sweepAt(180)).toEqual(["recover"])
  expect(await sweepAt(269)).toEqual([])
  expect(await sweepAt(270)).toEqual(["abort"])
  expect(await sweepAt(299)).toEqual([])
  expect(await sweepAt(300)).toEqual(["abort_terminal_timeout: Half a word"])
  record("thinking.delta")
  expect(await sweepAt(900)).toEqual([])
})

it("a run that the gateway reports as running isn't aborted", async () => {
  const { record, sweepAt } = supervise()
  record("run.started")
  for (let at = 180; at <= 900; at += 30) {
    expect(await sweepAt(at)).toEqual(at === 180 ? ["recover"] : [])
    if (at % 60 === 0) record("run.started")
  }
})

it("the recovery is requested once, however long the response takes", async () => {
  const response = Promise.withResolvers<void>()
  const { record, sweepAt, supervisor, done } = supervise({ recoverRun: () => response.promise })
  record("run.started")
  const sweep = sweepAt(180)
  record("thinking.delta")
  await supervisor.sweep(210 * second)
  expect(done).toEqual(["recover"])
  response.resolve()
  await sweep
  expect(await sweepAt(271)).toEqual(["abort"])
})

it("a run whose abort fails is ended", async () => {
  const { record, sweepAt } = supervise({ abortRun: refuse })
  record("run.started")
  await sweepAt(180)
  expect(await sweepAt(270)).toEqual(["abort", "abort_unacknowledged"])
})

it("a gateway that doesn't respond is reconnected, and restarted if that fails", async () => {
  const connected = supervise({ recoverRun: refuse })
  connected.record("run.started")
  expect(await connected.sweepAt(180)).toEqual(["recover", "reconnect", "abort", "run_recovery_failed"])

  const lost = supervise({ recoverRun: refuse, reconnectGateway: refuse })
  lost.record("run.started")
  await expect(lost.sweepAt(180)).rejects.toThrow("no answer")
  lost.done.length = 0
  expect(await lost.sweepAt(210)).toEqual(["recover", "reconnect", "restart", "run_recovery_failed"])
})

it("nothing more is done for a run that is interrupted during its recovery", async () => {
  const { record, sweepAt, supervisor, done } = supervise({
    async recoverRun() {
      supervisor.interruptAll()
      throw new Error("Gateway stopped")
    },
  })
  record("run.started")
  await expect(sweepAt(180)).rejects.toThrow("Gateway stopped")
  expect(done).toEqual(["recover", "gateway_interrupted"])
})
