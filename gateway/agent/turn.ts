import { modelsFor } from "../models/choose.ts"
import type { RunEnd } from "../protocol/run-events.ts"
import { readRecords, turnsIn } from "../sessions/transcript.ts"
import type { ActiveRun } from "./active-run.ts"
import { compact } from "./compaction.ts"
import { callsOf } from "./conversation.ts"
import { nextReply } from "./model-step.ts"
import { watchRepeats } from "./repeated-calls.ts"
import { runTool } from "./tool-step.ts"

/** A model that found no end by then will not find one. */
const mostContinuations = 10
/** Tokens. Beyond, it is rather the limit of one reply that was reached. */
const largestLocal = 32_768

/** Asks the model and runs its tools until it answers without a call. */
export async function runTurn(run: ActiveRun): Promise<RunEnd> {
  const models = modelsFor(run.sessionKey)
  const noteAfter = watchRepeats()
  let wasSilent = false
  for (let note: string | undefined; ; ) {
    const { message, invalid } = await nextReply(run, models, note)
    run.model = models[0]
    const calls = callsOf(message)
    if (!calls.length) {
      // Some models end in the middle of their work without a word. Asked once more, they go on.
      const isSilent = !message.content.some(block => block.type === "text" && block.text.trim())
      if (isSilent && !wasSilent && message.stopReason !== "length") {
        wasSilent = true
        continue
      }
      // A local model may have thought until its window was full. Or it was the limit of a reply: that says nothing of the window.
      const used = message.usage?.totalTokens ?? Infinity
      if (isSilent && message.stopReason === "length" && used <= largestLocal)
        await compact(run, models[0]!, models.length > 1)
      if (message.stopReason !== "length") return { outcome: "completed" }
      checkLength(run)
      // The application has a run of its own go on with its prompts.
      if (run.origin === "acp") return { outcome: "length" }
      continue
    }
    wasSilent = false
    const step = []
    for (const call of calls) {
      step.push({ call, result: await runTool(run, call, invalid.get(call.id)) })
      run.stop.signal.throwIfAborted()
    }
    note = noteAfter(step)
  }
}

/** Throws for a reply that the output limit has cut too often. It can stand in several runs. */
function checkLength(run: ActiveRun) {
  let pieces = 0
  for (const message of turnsIn(readRecords(run.sessionKey)).reverse()) {
    // A reply that ended so was asked for again.
    if (message.role !== "assistant" || /toolUse|error/.test(message.stopReason ?? "")) break
    if (message.stopReason === "length") pieces++
  }
  if (pieces <= mostContinuations) return
  throw new Error(
    `This reply reached the model's output limit ${pieces} times and ends here. Ask for the rest if you need it.`,
  )
}
