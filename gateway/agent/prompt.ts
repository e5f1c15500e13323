import { randomUUID } from "node:crypto"
import type { Message, PromptBlock, UserMessage } from "../protocol/messages.ts"
import { appendRecord, appendWaiting, messagesIn, readRecords, waitingIn } from "../sessions/transcript.ts"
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
 * sent again can be there already: the run goes on from it. Answers whether its reply is there too.
 */
export function writePrompt(run: ActiveRun, { text, prompt }: Prompt): boolean {
  const records = readRecords(run.sessionKey)
  const messages = messagesIn(records)
  const others = runsOf(run.sessionKey).filter(other => other !== run)
  for (const { message, prompt } of waitingIn(records)) {
    if (message.id === run.runId || others.some(({ runId }) => runId === message.id)) continue
    const placed = { ...message, timestamp: Date.now() }
    messages.push(placed)
    emit(run, { type: "message", message: placed, ...(prompt && { prompt }) })
  }
  const newest = messages.findLast(({ role }) => role === "user")?.id
  const isAnswered = hasReply(messages, text === undefined ? newest : run.runId)
  if (text === undefined || isAnswered || newest === run.runId) return isAnswered
  if (run.origin === "task") forgetEarlier(run.sessionKey)
  emit(run, { type: "message", message: messageOf(run, text), ...(prompt && { prompt }) })
  return false
}

/** The runs of a task share one chat, and each begins as if it were the first. */
const forgetEarlier = (sessionKey: string) =>
  appendRecord(sessionKey, {
    type: "compaction",
    id: randomUUID(),
    timestamp: new Date().toISOString(),
    summary: "",
  })

/** Whether a prompt reached the transcript before the program ended. */
export const isKept = (sessionKey: string, promptId: string) =>
  readRecords(sessionKey).some(
    ({ type, id }) => id === promptId && (type === "message" || type === "waiting"),
  )

/** Whether the turn that a prompt began came to its end. */
function hasReply(messages: Message[], promptId?: string): boolean {
  const start = messages.findLastIndex(({ role, id }) => role === "user" && id === promptId)
  if (start < 0) return false
  const length = messages.slice(start + 1).findIndex(({ role }) => role === "user")
  const last = messages.at(length < 0 ? -1 : start + length)
  return last?.role === "assistant" && last.stopReason === "stop"
}
