import { modelsFor } from "../models/choose.ts"
import type { RunEnd } from "../protocol/run-events.ts"
import type { ActiveRun } from "./active-run.ts"
import { callsOf } from "./conversation.ts"
import { nextReply } from "./model-step.ts"
import { watchRepeats } from "./repeated-calls.ts"
import { runTool } from "./tool-step.ts"

/** Asks the model and runs its tools until it answers without a call. */
export async function runTurn(run: ActiveRun): Promise<RunEnd> {
  const models = modelsFor(run.sessionKey)
  const noteAfter = watchRepeats()
  for (let note: string | undefined; ; ) {
    const { message, invalid } = await nextReply(run, models, note)
    const calls = callsOf(message)
    if (!calls.length) return { outcome: message.stopReason === "length" ? "length" : "completed" }
    const step = []
    for (const call of calls) {
      step.push({ call, result: await runTool(run, call, invalid.get(call.id)) })
      run.stop.signal.throwIfAborted()
    }
    note = noteAfter(step)
  }
}
