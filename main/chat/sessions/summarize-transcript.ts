import type { SessionSummary } from "../../../common/host/sessions.ts"
import { fileDataOf } from "../../../common/prompt-files.ts"
import { contentText, isInterSessionUserMessage } from "../../../common/user-turn-text.ts"
import { cleanTranscriptText, isHeartbeatPoll, isSummaryNoiseText } from "./clean-transcript-text.ts"
import { transcriptLines } from "./transcript-lines.ts"
import {
  millisecondsOf,
  parseMessageRecord,
  type TranscriptMessage,
  type TranscriptRecord,
} from "./transcript-record.ts"
import { readTranscriptTail } from "./transcript-tail.ts"

type TranscriptSummary = Pick<SessionSummary, "firstUserText" | "lastTimestamp" | "heartbeatOnly">

/**
 * Returns the first text of the user, and when the chat was last active. Reads the transcript line by line, to keep
 * little of it in memory.
 */
export async function summarizeTranscript(path: string): Promise<TranscriptSummary> {
  let firstUserText: string | null = null
  let lastTimestamp: number | null = null
  let sawHeartbeat = false
  for await (const line of transcriptLines(path)) {
    const record = parseMessageRecord(line)
    if (!record) continue
    const { message } = record
    lastTimestamp = numericTime(message) ?? lastTimestamp
    if (firstUserText !== null || message.role !== "user" || isInterSessionUserMessage(message)) continue

    const text = cleanTranscriptText(userText(record))
    if (isHeartbeatPoll(text)) sawHeartbeat = true
    if (isSummaryNoiseText(text)) continue
    firstUserText = text
    // The rest is only needed for its last time, which is mostly near the end.
    const latest = await lastTimeInTail(path)
    if (latest !== undefined) return { firstUserText, lastTimestamp: latest }
  }
  return {
    firstUserText,
    lastTimestamp,
    ...(firstUserText === null && sawHeartbeat && { heartbeatOnly: true }),
  }
}

/** Returns a user's message without the application's description of files for a model without vision support. */
function userText({ message, prompt }: TranscriptRecord): string {
  const blocks = Array.isArray(prompt) ? prompt : []
  const typed = blocks.filter(block => !fileDataOf(block).described)
  return contentText(typed.length < blocks.length ? typed : message.content)
}

async function lastTimeInTail(path: string): Promise<number | undefined> {
  const records = await readTranscriptTail(path, 20)
  return records.map(({ message }) => numericTime(message)).findLast(time => time !== undefined)
}

function numericTime({ timestamp }: TranscriptMessage): number | undefined {
  return typeof timestamp === "number" ? millisecondsOf(timestamp) : undefined
}
