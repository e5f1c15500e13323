import { modelsFor } from "../models/choose-models.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import type { RunEnd } from "../protocol/run-events.ts"
import { hasTextOrCall } from "../sessions/continued-text.ts"
import { messagesWithoutNotices, readRecords } from "../sessions/transcript.ts"
import type { ActiveRun } from "./active-run.ts"
import { tryToCompact } from "./compaction.ts"
import { hasFilledWindow } from "./context-usage.ts"
import { callsOf } from "./conversation.ts"
import { newLoopDetector } from "./loop-detection.ts"
import { nextReply } from "./model-fallback.ts"
import { runTool } from "./tool-step.ts"

/** A model that hasn't finished by then never will. */
const maxContinuations = 10
/** A reply that contains only reasoning can take a slow machine many minutes. */
const maxReasoningOnlyReplies = 3
const thinkLessNote =
  "Your last reply was nothing but a thought, and reached your output limit before its first word. Think only briefly " +
  "now, and then answer or call a tool."

const emptyReplyNote =
  "Your last reply was empty. Go on with the work, or say in a few words what came of it."

const noReplyMessage =
  `The model thought until it reached its output limit, ${maxReasoningOnlyReplies} times, and gave no answer. Ask for less at once, ` +
  "or choose another model."

/** The agent loop: asks the model and runs its tools until a reply has no tool calls. */
export async function runTurn(run: ActiveRun): Promise<RunEnd> {
  const models = modelsFor(run.sessionKey)
  const detectLoop = newLoopDetector()
  let hadEmptyReply = false
  let reasoningOnlyCount = 0
  for (let note: string | undefined; ; ) {
    const { message, parseErrors } = await nextReply(run, models, note)
    run.model = models[0]
    const calls = callsOf(message)
    if (!calls.length) {
      // Some models stop in the middle of their work with an empty reply, and continue when asked again.
      const isEmptyReply = !hasTextOrCall(message)
      if (isEmptyReply && !hadEmptyReply && message.stopReason !== "length") {
        hadEmptyReply = true
        note = emptyReplyNote
        continue
      }
      if (message.stopReason !== "length") return { outcome: "completed" }
      if (isEmptyReply) {
        if (++reasoningOnlyCount === maxReasoningOnlyReplies) throw new Error(noReplyMessage)
        if (reasoningOnlyCount === 1 && hasFilledWindow(run.sessionKey, models[0]!, message))
          await tryToCompact(run, models[0]!, models.length > 1)
        note = thinkLessNote
        continue
      }
      checkContinuations(run)
      if (repeatsItself(message))
        throw new Error("The model repeated itself until it reached its output limit, and was stopped.")
      // The application starts another run to continue its own prompts.
      if (run.origin === "acp") return { outcome: "length" }
      continue
    }
    hadEmptyReply = false
    reasoningOnlyCount = 0
    const step = []
    for (const call of calls) {
      step.push({ call, result: await runTool(run, call, parseErrors.get(call.id)) })
      run.abortController.signal.throwIfAborted()
    }
    note = detectLoop(step)
  }
}

/**
 * Whether the last 3000 characters of a reply are one short passage, repeated. Asked to continue, the model would do so
 * for hours on a slow machine.
 */
function repeatsItself({ content }: AssistantMessage): boolean {
  const text = content.map(block => (block.type === "text" ? block.text : "")).join("")
  return text.length > 3000 && /^(.{1,300}?)\1{8,}.{0,300}$/s.test(text.slice(-3000))
}

/** Throws if the output limit has truncated a reply too often. Its pieces can come from several runs. */
function checkContinuations(run: ActiveRun) {
  let pieceCount = 0
  for (const message of messagesWithoutNotices(readRecords(run.sessionKey)).reverse()) {
    // A prompt, a tool call or an error separates this reply from earlier ones.
    if (message.role !== "assistant" || /toolUse|error/.test(message.stopReason ?? "")) break
    if (message.stopReason === "length") pieceCount++
  }
  if (pieceCount <= maxContinuations) return
  throw new Error(
    `This reply reached the model's output limit ${pieceCount} times and ends here. Ask for the rest if you need it.`,
  )
}
