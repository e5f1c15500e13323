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
  /** The id of the message that began the turn. */
  turnId: string
  key: string
}

export function collectAcpUserTurns(timeline: AcpTimeline): AcpUserTurn[] {
  const turns: { turnId: string; text: string }[] = []
  let open: { turnId: string; text: string } | undefined
  for (const id of timeline.itemOrder) {
    const item = timeline.itemsById.get(id)
    // The gateway doesn't know a queued prompt yet.
    if (item?.kind !== "message-segment" || item.role !== "user" || item.queued) {
      open = undefined
      continue
    }
    if (open?.turnId !== item.messageId) {
      open = { turnId: item.messageId, text: "" }
      turns.push(open)
    }
    open.text += segmentText(item)
  }
  const keys = turnKeys(turns.map(({ text }) => normalizeUserTurnText(text)))
  return turns.map(({ turnId }, index) => ({ turnId, key: keys[index]! }))
}

function segmentText({ userPromptTextBlocks, parts }: AcpMessageSegment): string {
  if (userPromptTextBlocks) return joinTextBlocks(userPromptTextBlocks)
  return parts.map(part => (part.kind === "markdown" ? part.text : "")).join("")
}

/** Returns the conversation in the form of the gateway's transcript. */
export const messagesOf = ({ itemOrder, itemsById }: AcpTimeline) =>
  itemOrder.flatMap(id => {
    const item = itemsById.get(id)
    if (item?.kind !== "message-segment" || item.compat || item.queued) return []
    return { role: item.role, content: segmentText(item) }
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
