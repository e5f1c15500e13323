import { randomUUID } from "node:crypto"
import type { Message, PromptBlock, UserMessage } from "../protocol/messages.ts"
import {
  appendQueuedPrompt,
  appendRecord,
  type MessageRecord,
  messagesWithoutNotices,
  queuedPromptsIn,
  readRecords,
} from "../sessions/transcript.ts"
import { responsiveFolder } from "../sessions/workspaces.ts"
import { type ActiveRun, runsOf } from "./active-run.ts"
import { markNamesakes } from "./attached-files.ts"
import { emit } from "./emit.ts"
import { restoreDrafts } from "./reply-drafts.ts"

export type Prompt = {
  /** As stored in the transcript. Undefined for a run that resumes an earlier prompt. */
  text?: string
  /** The original blocks, stored with the message. Image data is left out: `uri` names the file. */
  prompt?: PromptBlock[]
  /** The message id of the prompt to resume. */
  resumedPromptId?: string
  /** Starts with an empty context. The chat still shows the earlier messages. */
  clearsContext?: boolean
}

const toUserMessage = (run: ActiveRun, text: string): UserMessage => ({
  role: "user",
  id: run.runId,
  timestamp: Date.now(),
  content: [{ type: "text", text }],
  ...(run.origin === "acp" && { byAcp: true }),
  ...(run.isGuest && { byGuest: true }),
})

const withNamesakes = ({ sessionKey }: ActiveRun, prompt?: PromptBlock[]) =>
  prompt && markNamesakes(prompt, () => responsiveFolder(sessionKey))

/**
 * Stores a prompt as queued, so that no crash loses it. Among the messages of an active run, it would look like one of
 * them.
 */
export function queuePrompt(run: ActiveRun, { text, prompt }: Prompt) {
  if (text !== undefined)
    appendQueuedPrompt(run.sessionKey, toUserMessage(run, text), withNamesakes(run, prompt))
}

/**
 * Writes the run's prompt to the transcript, after queued prompts whose turn never came. The prompt of an interrupted
 * turn is there already, and the run resumes it. Returns true if the prompt's turn is over: it was completed, or the
 * chat has continued without it.
 */
export function writePrompt(
  run: ActiveRun,
  { text, prompt, resumedPromptId, clearsContext }: Prompt,
): boolean {
  restoreDrafts()
  const promptId = resumedPromptId ?? run.runId
  const records = readRecords(run.sessionKey)
  const messages = messagesWithoutNotices(records)
  if (isTurnCompleted(messages, promptId)) return true
  if (newestPromptId(messages) === promptId) return false
  const others = runsOf(run.sessionKey).filter(other => other !== run)
  const queuedPrompts = queuedPromptsIn(records).filter(({ id }) => !others.some(({ runId }) => runId === id))
  const queuedIndex = queuedPrompts.findIndex(({ id }) => id === promptId)
  const ownPrompt =
    queuedPrompts[queuedIndex] ??
    (text !== undefined && { message: toUserMessage(run, text), prompt: withNamesakes(run, prompt) })
  // The chat has continued without the interrupted prompt.
  if (!ownPrompt) return true
  for (const one of queuedPrompts.slice(0, queuedIndex < 0 ? undefined : queuedIndex)) appendPrompt(run, one)
  if (clearsContext) clearContext(run.sessionKey)
  appendPrompt(run, ownPrompt)
  return false
}

const appendPrompt = (run: ActiveRun, { message, prompt }: Pick<MessageRecord, "message" | "prompt">) =>
  emit(run, { type: "message", message: { ...message, timestamp: Date.now() }, ...(prompt && { prompt }) })

const clearContext = (sessionKey: string) =>
  appendRecord(sessionKey, {
    type: "compaction",
    id: randomUUID(),
    timestamp: new Date().toISOString(),
    summary: "",
  })

/** Finds a prompt in the transcript. It is "last" if no other prompt follows. */
export function findPromptPosition(
  sessionKey: string,
  promptId: string,
): "waiting" | "last" | "earlier" | undefined {
  const records = readRecords(sessionKey)
  if (queuedPromptsIn(records).some(({ id }) => id === promptId)) return "waiting"
  const messages = messagesWithoutNotices(records)
  if (newestPromptId(messages) === promptId) return "last"
  return messages.some(({ id }) => id === promptId) ? "earlier" : undefined
}

const newestPromptId = (messages: Message[]) => messages.findLast(({ role }) => role === "user")?.id

/** Whether the prompt's turn was completed. */
function isTurnCompleted(messages: Message[], promptId: string): boolean {
  const start = messages.findLastIndex(({ role, id }) => role === "user" && id === promptId)
  if (start < 0) return false
  const length = messages.slice(start + 1).findIndex(({ role }) => role === "user")
  const last = messages.at(length < 0 ? -1 : start + length)
  return last?.role === "assistant" && last.stopReason === "stop"
}
