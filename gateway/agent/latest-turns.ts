import { parseSessionKey } from "../sessions/session-key.ts"
import { isNotice, readRecords, type TranscriptRecord } from "../sessions/transcript.ts"
import { isPrompt, isWithdrawn } from "./unanswered-prompts.ts"

/**
 * Returns the records that the next request may use: everything from the last turn with a summary on. A chat can grow
 * for weeks, and the work for each step must not grow with it.
 *
 * When the user continues a guest's chat, what they write and what tools find for them stays hidden from the guest.
 */
export function latestTurns(sessionKey: string): readonly TranscriptRecord[] {
  const records = readRecords(sessionKey)
  const isForGuest = isByGuest(records.findLast(isPrompt))
  const turns: TranscriptRecord[][] = []
  let end = records.length
  for (let start = end - 1; start >= 0; start--) {
    if (start && !isPrompt(records[start]!)) continue
    const turn = records.slice(start, end)
    const usable = isForGuest ? recordsForGuest(turn, sessionKey) : recordsForUser(turn, records)
    turns.push(usable)
    // The summary of a withdrawn prompt doesn't count.
    if (usable.some(({ type }) => type === "compaction") && !isWithdrawn(sessionKey, turn)) break
    end = start
  }
  return turns.reverse().flat()
}

export const isByGuest = (record?: TranscriptRecord) =>
  record?.type === "message" && record.message?.role === "user" && record.message.byGuest === true

/** An empty summary only clears the context, which applies to guests and the user alike. */
const isSummary = (record: TranscriptRecord) => record.type === "compaction" && Boolean(record.summary)

/**
 * Returns the records of a turn that a reply to a guest may use: those of guests' turns, without notices. Of the user's
 * turns, only an empty summary stays, which clears the context.
 */
function recordsForGuest(turn: TranscriptRecord[], sessionKey: string): TranscriptRecord[] {
  const isMarkedGuestTurn = isByGuest(turn[0])
  const isGuestTurn = isMarkedGuestTurn || isOfUnmarkedGuest(turn, sessionKey)
  return turn.filter(record =>
    record.type === "compaction"
      ? // In an unmarked turn, a summary may contain what the user wrote.
        isMarkedGuestTurn || !isSummary(record)
      : isGuestTurn && !(record.type === "message" && record.message && isNotice(record.message)),
  )
}

/**
 * Whether a guest wrote the prompt of a turn from an earlier version, which didn't set `byGuest`. Recognises the ids of
 * messages from a messenger. Without tool results, there is nothing to hide in any case.
 */
function isOfUnmarkedGuest([prompt, ...replies]: TranscriptRecord[], sessionKey: string): boolean {
  const [channel, account] = parseSessionKey(sessionKey).rest.split(":")
  return (
    isPrompt(prompt!) &&
    prompt!.id.startsWith(`${channel}:${account}:`) &&
    !replies.some(record => record.type === "message" && record.message?.role === "toolResult")
  )
}

/** Removes a guest's summary from a turn: it lacks what the user said before, so it must not replace those messages. */
function recordsForUser(turn: TranscriptRecord[], records: readonly TranscriptRecord[]): TranscriptRecord[] {
  if (!isByGuest(turn[0]) || !turn.some(isSummary)) return turn
  const firstByUser = records.findIndex(record => isPrompt(record) && !isByGuest(record))
  return records.indexOf(turn[0]!) < firstByUser ? turn : turn.filter(record => !isSummary(record))
}
