import { dedupeTimelineAttachments } from "./dedupe-attachments.ts"
import { changeTimeline, type TimelineDraft } from "./draft.ts"
import type { AcpMessagePart, AcpMessageSegment, AcpTimeline } from "./types.ts"

interface GeneratedImages {
  messageId: string
  evidenceId: string
  parts: readonly AcpMessagePart[]
  afterItemId?: string
}

/** Adds images of a background task, which reach the page outside of the conversation. */
export function insertImageGenerationSegment(timeline: AcpTimeline, images: GeneratedImages): AcpTimeline {
  const { messageId, evidenceId, parts, afterItemId } = images
  const changed = changeTimeline(timeline, draft => {
    const after = afterItemId === undefined ? -1 : draft.order.indexOf(afterItemId)
    // An image further up doesn't interrupt the reply that is still growing below.
    if (after < 0) draft.closeSegments()
    putSegment(draft, messageId, parts, { source: "image-generation", evidenceId }, after + 1 || undefined)
  })
  return dedupeTimelineAttachments(changed)
}

interface TranscriptMedia {
  /** The id of the message that began the turn. Must be that of its item if the message began several turns. */
  turnId: string
  evidenceId: string
  attachments: readonly AcpMessagePart[]
  source: "brantlix-media"
}

/** Adds files that replies name in the gateway's transcript to the ends of their turns. */
export function upsertTranscriptMediaSegment(
  timeline: AcpTimeline,
  ...files: readonly TranscriptMedia[]
): AcpTimeline {
  const changed = changeTimeline(timeline, draft => {
    const isUser = (id: string, turnId?: string) => {
      const item = draft.item(id)
      if (item?.kind !== "message-segment" || item.role !== "user") return false
      return turnId === undefined || id === turnId || item.messageId === turnId
    }
    for (const { turnId, evidenceId, attachments, source } of files) {
      const anchor = draft.order.findLast(id => isUser(id, turnId))
      if (anchor === undefined) continue
      const messageId = `compat:brantlix-media:${evidenceId}`
      draft.remove(`${messageId}:0`)
      const start = draft.order.indexOf(anchor) + 1
      const next = draft.order.findIndex((id, index) => index >= start && isUser(id))
      putSegment(draft, messageId, attachments, { source, evidenceId }, next === -1 ? undefined : next)
    }
  })
  return changed === timeline ? timeline : dedupeTimelineAttachments(changed)
}

function putSegment(
  draft: TimelineDraft,
  messageId: string,
  parts: readonly AcpMessagePart[],
  compat: AcpMessageSegment["compat"],
  position: number | undefined,
): void {
  draft.put(
    {
      kind: "message-segment",
      id: `${messageId}:0`,
      role: "assistant",
      messageId,
      segmentIndex: 0,
      parts,
      blockCount: 0,
      compat,
    },
    position,
  )
  draft.setSegmentCount(messageId, 1)
}
