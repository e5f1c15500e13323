import type { TranscriptTurnTiming } from "../../../../common/host/sessions.ts"
import {
  joinTextBlocks,
  normalizeUserTurnText,
  occurrencesFromTail,
} from "../../../../common/user-turn-text.ts"
import type { AcpMessageSegment, AcpTimeline } from "../../timeline/types.ts"
import type { AcpSessionState } from "../types.ts"

/** Identifies a turn by its text, and by its position among turns with the same text, counted from the end. */
export const turnKey = (normalizedUserText: string, userOccurrenceFromTail: number) =>
  JSON.stringify([normalizedUserText, userOccurrenceFromTail])

export function turnKeys(texts: readonly string[]): string[] {
  const occurrences = occurrencesFromTail(texts)
  return texts.map((text, index) => turnKey(text, occurrences[index]!))
}

export interface AcpUserTurn {
  /** The id of the message that began the turn. A prompt that was retried after a later one began two. */
  turnId: string
  /** The id of the last item of that message, which only this turn has. */
  itemId: string
  key: string
}

export function collectAcpUserTurns(timeline: AcpTimeline): AcpUserTurn[] {
  const turns: { turnId: string; itemId: string; text: string }[] = []
  let open: (typeof turns)[number] | undefined
  for (const id of timeline.itemOrder) {
    const item = timeline.itemsById.get(id)
    if (item?.kind !== "message-segment" || item.role !== "user" || !isStored(item)) {
      open = undefined
      continue
    }
    if (open?.turnId !== item.messageId) {
      open = { turnId: item.messageId, itemId: id, text: "" }
      turns.push(open)
    }
    open.itemId = id
    open.text += segmentText(item)
  }
  const keys = turnKeys(turns.map(({ text }) => normalizeUserTurnText(text)))
  return turns.map(({ turnId, itemId }, index) => ({ turnId, itemId, key: keys[index]! }))
}

/**
 * Whether the gateway has a message. It doesn't know a queued prompt yet, and may never have got one that is shown as
 * failed.
 */
const isStored = ({ queued, optimistic }: AcpMessageSegment) => !queued && !optimistic

function segmentText({ userPromptTextBlocks, parts }: AcpMessageSegment): string {
  if (userPromptTextBlocks) return joinTextBlocks(userPromptTextBlocks)
  return parts.map(part => (part.kind === "markdown" ? part.text : "")).join("")
}

/** Returns the conversation in the form of the gateway's transcript. */
export const messagesOf = ({ itemOrder, itemsById }: AcpTimeline) =>
  itemOrder.flatMap(id => {
    const item = itemsById.get(id)
    if (item?.kind !== "message-segment" || item.compat || !isStored(item)) return []
    return { id: item.messageId, role: item.role, content: segmentText(item) }
  })

/** Returns the durations of turns that match exactly one record. */
export function turnTimingsFromTranscript(
  timeline: AcpTimeline,
  records: readonly TranscriptTurnTiming[],
): AcpSessionState["turnTimingsByUserMessageId"] {
  const valid = records.filter(({ durationMs }) => Number.isFinite(durationMs) && durationMs >= 0)
  const byKey = Map.groupBy(valid, record =>
    turnKey(record.normalizedUserText, record.userOccurrenceFromTail),
  )
  return Object.fromEntries(
    collectAcpUserTurns(timeline).flatMap(({ turnId, key }) => {
      const found = byKey.get(key)
      if (found?.length !== 1) return []
      return [[turnId, { source: "transcript", status: "complete", durationMs: found[0]!.durationMs }]]
    }),
  )
}
