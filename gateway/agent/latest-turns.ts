import { readRecords, type TranscriptRecord } from "../sessions/transcript.ts"
import { isPrompt, isWithdrawn } from "./unanswered.ts"

/**
 * The records from the last turn with a summary on. A chat can grow for weeks, and what each step works out must not
 * grow with it.
 */
export function latestTurns(sessionKey: string): readonly TranscriptRecord[] {
  const records = readRecords(sessionKey)
  let end = records.length
  let hasSummary = false
  for (let start = end - 1; start > 0; start--) {
    if (records[start]!.type === "compaction") hasSummary = true
    if (!isPrompt(records[start]!)) continue
    // The summary of a prompt that was taken back does not count.
    if (hasSummary && !isWithdrawn(sessionKey, records.slice(start, end))) return records.slice(start)
    end = start
    hasSummary = false
  }
  return records
}
