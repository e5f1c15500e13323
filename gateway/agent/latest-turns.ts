import { parseSessionKey } from "../sessions/session-key.ts"
import { isNotice, readRecords, type TranscriptRecord } from "../sessions/transcript.ts"
import { isPrompt, isWithdrawn } from "./unanswered.ts"

/**
 * What the next request may know of a chat: its records from the last turn with a summary on. A chat can grow for
 * weeks, and what each step works out must not grow with it.
 *
 * The user can go on with a guest's chat. What they write there, and what tools find for them, is not for the guest.
 */
export function latestTurns(sessionKey: string): readonly TranscriptRecord[] {
  const records = readRecords(sessionKey)
  const isForGuest = isByGuest(records.findLast(isPrompt))
  const turns: TranscriptRecord[][] = []
  let end = records.length
  for (let start = end - 1; start >= 0; start--) {
    if (start && !isPrompt(records[start]!)) continue
    const turn = records.slice(start, end)
    const told = isForGuest ? toldToGuest(turn, sessionKey) : toldToUser(turn, records)
    turns.push(told)
    // The summary of a prompt that was taken back does not count.
    if (told.some(({ type }) => type === "compaction") && !isWithdrawn(sessionKey, turn)) break
    end = start
  }
  return turns.reverse().flat()
}

export const isByGuest = (record?: TranscriptRecord) =>
  record?.type === "message" && record.message?.role === "user" && record.message.byGuest === true

/** A summary without words lets the model begin anew, whoever asks. */
const isSummary = (record: TranscriptRecord) => record.type === "compaction" && Boolean(record.summary)

function toldToGuest(turn: TranscriptRecord[], sessionKey: string): TranscriptRecord[] {
  const isOwn = isByGuest(turn[0])
  const isHeard = isOwn || isOfUnmarkedGuest(turn, sessionKey)
  return turn.filter(record =>
    record.type === "compaction"
      ? isOwn || !isSummary(record)
      : isHeard && !(record.type === "message" && record.message && isNotice(record.message)),
  )
}

/** Earlier versions marked nobody's words. Those from a messenger have such ids, and without tools nothing was found. */
function isOfUnmarkedGuest([prompt, ...answer]: TranscriptRecord[], sessionKey: string): boolean {
  const [channel, account] = parseSessionKey(sessionKey).rest.split(":")
  return (
    isPrompt(prompt!) &&
    prompt!.id.startsWith(`${channel}:${account}:`) &&
    !answer.some(record => record.type === "message" && record.message?.role === "toolResult")
  )
}

/** In a guest's summary is nothing of what the user had said before, so that it can't stand for that. */
function toldToUser(turn: TranscriptRecord[], records: readonly TranscriptRecord[]): TranscriptRecord[] {
  if (!isByGuest(turn[0]) || !turn.some(isSummary)) return turn
  const firstByUser = records.findIndex(record => isPrompt(record) && !isByGuest(record))
  return records.indexOf(turn[0]!) < firstByUser ? turn : turn.filter(record => !isSummary(record))
}
