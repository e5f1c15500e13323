import type { Message } from "../protocol/messages.ts"
import { readRecords, turnsIn } from "./transcript.ts"

/** What stands in the transcript behind the prompt of a run. */
export function messagesOfRun(sessionKey: string, runId: string): Message[] {
  // A picture that was ordered before can be finished in the middle of it.
  const messages = turnsIn(readRecords(sessionKey))
  const prompt = messages.findIndex(({ id }) => id === runId)
  if (prompt < 0) return []
  const behind = messages.slice(prompt + 1)
  const length = behind.findIndex(({ role }) => role === "user")
  return length < 0 ? behind : behind.slice(0, length)
}

/** What the agent said last in a run; "" when it said nothing. */
export function lastReply(sessionKey: string, runId: string): string {
  const turn = messagesOfRun(sessionKey, runId)
  const last = turn.findLastIndex(textOf)
  // A reply that was cut and gone on with stands in several messages.
  const first = turn.findLastIndex(({ role }, index) => index < last && role === "toolResult") + 1
  return turn
    .slice(first, last + 1)
    .map(textOf)
    .join("")
    .trim()
}

const textOf = ({ role, content }: Message) =>
  role === "assistant" ? content.map(block => (block.type === "text" ? block.text : "")).join("") : ""
