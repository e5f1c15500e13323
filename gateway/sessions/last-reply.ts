import type { Message } from "../protocol/messages.ts"
import { messagesWithoutNotices, readRecords } from "./transcript.ts"

/**
 * Returns the messages between a run's prompt, which has the run's id, and the next prompt. Returns [] for a run that
 * resumes another one, since it has no prompt of its own. The runs of tasks and messengers are never resumed.
 */
export function messagesOfRun(sessionKey: string, runId: string): Message[] {
  // Without notices: an image that was ordered earlier can be finished in the middle of the run.
  const messages = messagesWithoutNotices(readRecords(sessionKey))
  const prompt = messages.findIndex(({ id }) => id === runId)
  if (prompt < 0) return []
  const behind = messages.slice(prompt + 1)
  const length = behind.findIndex(({ role }) => role === "user")
  return length < 0 ? behind : behind.slice(0, length)
}

/** Returns the agent's last reply in a run, or "" if there is none. */
export function lastReply(sessionKey: string, runId: string): string {
  const turn = messagesOfRun(sessionKey, runId)
  const last = turn.findLastIndex(replyText)
  // A reply that was truncated and continued consists of several messages.
  const first = turn.findLastIndex(({ role }, index) => index < last && role === "toolResult") + 1
  return turn
    .slice(first, last + 1)
    .map(replyText)
    .join("")
    .trim()
}

const replyText = ({ role, content }: Message) =>
  role === "assistant" ? content.map(block => (block.type === "text" ? block.text : "")).join("") : ""
