import { resourceLinks, withoutWorkingDirectory } from "../../../common/user-turn-text.ts"

const fenced = "```[a-z]*\\r?\\n[^]*?```\\s*"
const braced = "\\{[^]*?\\}\\s*"
const restOfLine = ".*\\s*"

const atStart = (pattern: string) => new RegExp(`^${pattern}`, "i")

const senderWithDetails = "Sender\\s*\\([^)]*\\)\\s*:"
const sender = "Sender\\s*:"
const conversation = "Conversation info\\s*\\([^)]*\\):\\s*"

/** What the gateway and the channels put around a user's words, in the order in which it is taken off. */
const wrappings = [
  atStart(`${senderWithDetails}\\s*${fenced}`),
  atStart(`${senderWithDetails}\\s*${braced}`),
  atStart(`${senderWithDetails}${restOfLine}`),
  atStart(`${sender}\\s*${fenced}`),
  atStart(`${sender}\\s*${braced}`),
  atStart(`${sender}${restOfLine}`),
  atStart("```json\\r?\\n[^]*?```\\s*"),
  atStart(braced),
  // The look back keeps a long run of blanks from being tried at each of them.
  /(?<!\s)\s*\[media attached:[^\]]*\]/gi,
  resourceLinks,
  /(?<!\s)\s*\[message_id:[^\]]+\]/gi,
  atStart(`${conversation}${fenced}`),
  atStart(`${conversation}${braced}`),
  /^\[(?:Mon|Tue|Wed|Thu|Fri|Sat|Sun)\s+\d{4}-\d\d-\d\d\s+\d\d:\d\d\s[^\]]+\]\s*/i,
]

const hasWorkingDirectory = (text: string) => text.startsWith("[Working directory: ")

/** A user message reduced to what the user wrote. */
export function cleanTranscriptText(text: string): string {
  const words = withoutWorkingDirectory(text)
  const cleaned = wrappings.reduce((rest, wrapping) => rest.replace(wrapping, ""), words).trim()
  // It can stand behind a channel's wrapping; a second one right behind the first is the user's own.
  if (hasWorkingDirectory(words) || !hasWorkingDirectory(cleaned)) return cleaned
  return withoutWorkingDirectory(cleaned).trim()
}

const heartbeatPoll = "[brantlix heartbeat poll]"
export const isHeartbeatPoll = (text: string) => text.trim().toLowerCase() === heartbeatPoll

const currentTime = /^Current time\s*:.*\/\s*\d{4}-\d\d-\d\d\s+\d\d:\d\d\s+UTC$/i

/** Turns that the gateway or a button of Telegram made up: they say nothing about what a chat is about. */
export function isSummaryNoiseText(text: string): boolean {
  const trimmed = text.trim()
  const lower = trimmed.toLowerCase()
  return (
    trimmed === "" ||
    trimmed === "/start" ||
    isHeartbeatPoll(trimmed) ||
    /^System\s*\(untrusted\)\s*:/i.test(trimmed) ||
    (lower.includes("an async command you ran earlier has completed") &&
      lower.includes("do not relay it to the user unless explicitly requested")) ||
    (!/[\r\n]/.test(trimmed) && currentTime.test(trimmed))
  )
}
