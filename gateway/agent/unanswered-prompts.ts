import type { RequestMessage } from "../models/model.ts"
import type { Message, UserMessage } from "../protocol/messages.ts"
import { messageText } from "../sessions/summary.ts"
import { isNotice, messagesWithoutNotices, type TranscriptRecord } from "../sessions/transcript.ts"
import { runById } from "./runs-table.ts"

/* Decides how prompts that got no reply appear in requests to the model. */

/**
 * Removes prompts of the ACP chat that failed before the first word of a reply. The application puts them back into the
 * input, and the next message replaces them. The last prompt always stays, since it is being answered.
 */
export function withoutWithdrawn(
  sessionKey: string,
  records: readonly TranscriptRecord[],
): readonly TranscriptRecord[] {
  const prompts = records.flatMap((record, index) => (isPrompt(record) ? [index] : []))
  const withdrawn = prompts.slice(0, -1).flatMap((start, index) => {
    const turn = records.slice(start, prompts[index + 1])
    return isWithdrawn(sessionKey, turn) ? turn.filter(containsPrompt) : []
  })
  if (!withdrawn.length) return records
  const withdrawnRecords = new Set(withdrawn)
  return records.filter(record => !withdrawnRecords.has(record))
}

export const isPrompt = (record: TranscriptRecord) =>
  record.type === "message" && record.message?.role === "user" && !isNotice(record.message)

/** Whether the application has put a turn's prompt back into the input: see `withoutWithdrawn`. */
export function isWithdrawn(sessionKey: string, turn: readonly TranscriptRecord[]): boolean {
  // A shortcut for nearly all turns, of which there can be thousands.
  if (isCompletedReply(turn.at(-1))) return false
  const [prompt, ...replies] = messagesWithoutNotices(turn)
  return (
    prompt?.role === "user" &&
    isByAcp(prompt) &&
    replies.some(hasFailed) &&
    replies.every(isWordless) &&
    // The user retried it after the failure, and then stopped it.
    !wasStopped(sessionKey, prompt.id)
  )
}

/** Earlier versions didn't set `byAcp`, but only the ACP chat creates such ids. */
const isByAcp = ({ byAcp, id }: UserMessage) => byAcp === true || id.startsWith("user:")

const isCompletedReply = (record: TranscriptRecord | undefined) =>
  record?.type === "message" &&
  record.message?.role === "assistant" &&
  record.message.stopReason === "stop" &&
  !isNotice(record.message)

const hasFailed = (reply: Message) => reply.role === "assistant" && reply.stopReason === "error"

/**
 * Whether a reply failed before its first word. Includes aborted replies: a lost connection can interrupt a thought
 * before the last retry fails.
 */
const isWordless = (reply: Message) =>
  reply.role === "assistant" && /error|aborted/.test(reply.stopReason ?? "") && !messageText(reply).trim()

/** Whether a record is a prompt, or a summary that covers one because it keeps no message. */
const containsPrompt = (record: TranscriptRecord) =>
  isPrompt(record) || (record.type === "compaction" && record.summary && !record.keptFrom)

const wasStopped = (sessionKey: string, promptId: string) =>
  runById(sessionKey, promptId)?.state === "cancelled"

/** Removes the duplicate of a prompt that was refused and later sent again. */
export const withoutRepeated = (messages: RequestMessage[]) =>
  messages.filter(({ role, id }, index) => {
    const isUnanswered = role === "user" && messages[index + 1]?.role === "user"
    return !isUnanswered || messages.findLastIndex(other => other.id === id) === index
  })

/**
 * Adds a note to the prompts that the user stopped before the reply. They stay in the chat, and without the note, the
 * model would answer them along with the next one.
 */
export const markStopped = (sessionKey: string, messages: RequestMessage[]) =>
  messages.map((message, index): RequestMessage => {
    const isUnanswered = message.role === "user" && messages[index + 1]?.role === "user"
    if (!isUnanswered || !wasStopped(sessionKey, message.id)) return message
    return { ...message, content: [...message.content, { type: "text", text: stoppedNote }] }
  })

const stoppedNote =
  "[The user stopped this request before you answered. Leave it unless they ask for it again.]"
