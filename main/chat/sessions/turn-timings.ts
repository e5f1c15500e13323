/*
 * Pairs each user message with the replies that follow it, in a single pass over records that must
 * be in chronological order. The durations are identified by the user's text and its occurrence
 * counted from the end, as records carry no turn number.
 */
import type { TranscriptTurnTiming } from "../../../common/host/sessions.ts"
import {
  contentText,
  isInterSessionUserMessage,
  normalizeUserTurnText,
  occurrencesFromTail,
} from "../../../common/user-turn-text.ts"
import { millisecondsOf, type TranscriptRecord } from "./transcript-record.ts"

interface Turn {
  text: string
  start: number | undefined
  end?: number
}

const replyRoles = ["assistant", "toolresult", "tool_result"]

/** Returns how long each turn took: from the user's message to the agent's last message or tool result. */
export function computeTurnTimings(records: readonly TranscriptRecord[]): TranscriptTurnTiming[] {
  const turns: Turn[] = []
  for (const { timestamp, message } of records) {
    const role = String(message.role).toLowerCase()
    // The record's own time takes precedence over the one in its message.
    const time = millisecondsOf(timestamp) ?? millisecondsOf(message.timestamp)
    if (role === "user") {
      if (isInterSessionUserMessage(message)) continue
      turns.push({ text: normalizeUserTurnText(contentText(message.content)), start: time })
    } else if (replyRoles.includes(role)) {
      const turn = turns.at(-1)
      // Replies before the first user message have no turn and are ignored. The latest time wins,
      // even if records are out of order.
      if (turn && time !== undefined && time > (turn.end ?? -Infinity)) turn.end = time
    }
  }

  // Counted before incomplete turns are dropped, so that a turn without a duration still counts as
  // an occurrence of its text.
  const occurrences = occurrencesFromTail(turns.map(({ text }) => text))
  return turns.flatMap(({ text, start, end }, position) => {
    if (start === undefined || end === undefined || end < start) return []
    const userOccurrenceFromTail = occurrences[position]!
    return { normalizedUserText: text, userOccurrenceFromTail, durationMs: Math.round(end - start) }
  })
}
