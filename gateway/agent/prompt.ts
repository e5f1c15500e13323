import { randomUUID } from "node:crypto"
import type { Message, PromptBlock, UserMessage } from "../protocol/messages.ts"
import {
  appendRecord,
  appendWaiting,
  type MessageRecord,
  readRecords,
  turnsIn,
  waitingIn,
} from "../sessions/transcript.ts"
import { answeringFolder } from "../sessions/workspaces.ts"
import { type ActiveRun, runsOf } from "./active-run.ts"
import { noteNamesakes } from "./attached-files.ts"
import { restoreDrafts } from "./drafts.ts"
import { emit } from "./emit.ts"

export type Prompt = {
  /** As it is stored in the transcript; nothing for a run that goes on with an earlier one. */
  text?: string
  /** The original blocks, kept beside the message; image data is left out, their `uri` names the file. */
  prompt?: PromptBlock[]
  /** The id of that earlier one. */
  earlierPrompt?: string
  /** The model is told nothing of what was said before; the reader still finds it above. */
  beginsAnew?: boolean
}

const messageOf = (run: ActiveRun, text: string): UserMessage => ({
  role: "user",
  id: run.runId,
  timestamp: Date.now(),
  content: [{ type: "text", text }],
  ...(run.origin === "acp" && { byAcp: true }),
  ...(run.isGuest && { byGuest: true }),
})

const filesNoted = ({ sessionKey }: ActiveRun, prompt?: PromptBlock[]) =>
  prompt && noteNamesakes(prompt, () => answeringFolder(sessionKey))

/** In the middle of another run's steps a prompt would be taken for a part of them, so it is only kept for now. */
export function keepPrompt(run: ActiveRun, { text, prompt }: Prompt) {
  if (text !== undefined) appendWaiting(run.sessionKey, messageOf(run, text), filesNoted(run, prompt))
}

/**
 * Puts the prompt of a run behind the messages, after those that waited for a turn that never came. When its turn
 * was cut it is there already, and the run goes on from it. Answers whether its reply is there too.
 */
export function writePrompt(run: ActiveRun, { text, prompt, earlierPrompt, beginsAnew }: Prompt): boolean {
  restoreDrafts()
  const promptId = earlierPrompt ?? run.runId
  const records = readRecords(run.sessionKey)
  const messages = turnsIn(records)
  if (hasReply(messages, promptId)) return true
  if (newestPrompt(messages) === promptId) return false
  const others = runsOf(run.sessionKey).filter(other => other !== run)
  const waiting = waitingIn(records).filter(({ id }) => !others.some(({ runId }) => runId === id))
  const kept = waiting.findIndex(({ id }) => id === promptId)
  const own =
    waiting[kept] ??
    (text !== undefined && { message: messageOf(run, text), prompt: filesNoted(run, prompt) })
  // The chat has gone on without the one that was cut.
  if (!own) return true
  for (const one of waiting.slice(0, kept < 0 ? undefined : kept)) place(run, one)
  if (beginsAnew) forgetEarlier(run.sessionKey)
  place(run, own)
  return false
}

const place = (run: ActiveRun, { message, prompt }: Pick<MessageRecord, "message" | "prompt">) =>
  emit(run, { type: "message", message: { ...message, timestamp: Date.now() }, ...(prompt && { prompt }) })

const forgetEarlier = (sessionKey: string) =>
  appendRecord(sessionKey, {
    type: "compaction",
    id: randomUUID(),
    timestamp: new Date().toISOString(),
    summary: "",
  })

/** Where a prompt stands in the transcript: "last" when no other one follows. */
export function placeOf(sessionKey: string, promptId: string): "waiting" | "last" | "earlier" | undefined {
  const records = readRecords(sessionKey)
  if (waitingIn(records).some(({ id }) => id === promptId)) return "waiting"
  const messages = turnsIn(records)
  if (newestPrompt(messages) === promptId) return "last"
  return messages.some(({ id }) => id === promptId) ? "earlier" : undefined
}

const newestPrompt = (messages: Message[]) => messages.findLast(({ role }) => role === "user")?.id

/** Whether the turn that a prompt began came to its end. */
function hasReply(messages: Message[], promptId: string): boolean {
  const start = messages.findLastIndex(({ role, id }) => role === "user" && id === promptId)
  if (start < 0) return false
  const length = messages.slice(start + 1).findIndex(({ role }) => role === "user")
  const last = messages.at(length < 0 ? -1 : start + length)
  return last?.role === "assistant" && last.stopReason === "stop"
}
