import type { PromptBlock, UserMessage } from "../protocol/messages.ts"
import { appendWaiting, messagesIn, readRecords, waitingIn } from "../sessions/transcript.ts"
import { type ActiveRun, runsOf } from "./active-run.ts"
import { emit } from "./emit.ts"

export type Prompt = {
  /** As it is stored in the transcript; nothing for a run that goes on with an earlier one. */
  text?: string
  /** The original blocks, kept beside the message; image data is left out, their `uri` names the file. */
  prompt?: PromptBlock[]
}

const messageOf = (run: ActiveRun, text: string): UserMessage => ({
  role: "user",
  id: run.runId,
  timestamp: Date.now(),
  content: [{ type: "text", text }],
})

/** In the middle of another run's steps a prompt would be taken for a part of them, so it is only kept for now. */
export function keepPrompt(run: ActiveRun, { text, prompt }: Prompt) {
  if (text !== undefined) appendWaiting(run.sessionKey, messageOf(run, text), prompt)
}

/**
 * Puts the prompt of a run behind the messages, after those that waited for a turn that never came. One that is
 * sent again is there already, and the run goes on from it. Answers whether its reply is there too.
 */
export function writePrompt(run: ActiveRun, { text, prompt }: Prompt): boolean {
  const records = readRecords(run.sessionKey)
  const messages = messagesIn(records)
  const others = runsOf(run.sessionKey).filter(other => other !== run)
  for (const { message, prompt } of waitingIn(records)) {
    if (others.some(({ runId }) => runId === message.id)) continue
    const placed = { ...message, timestamp: Date.now() }
    messages.push(placed)
    emit(run, { type: "message", message: placed, ...(prompt && { prompt }) })
  }
  if (text === undefined || messages.findLast(({ role }) => role === "user")?.id === run.runId) {
    const last = messages.at(-1)
    return last?.role === "assistant" && last.stopReason === "stop"
  }
  emit(run, { type: "message", message: messageOf(run, text), ...(prompt && { prompt }) })
  return false
}
