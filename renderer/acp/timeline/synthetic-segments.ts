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
  /** The id of the message that began the turn. */
  turnId: string
  evidenceId: string
  attachments: readonly AcpMessagePart[]
  source: "brantlix-media"
}

/** Adds files that a reply names in the gateway's transcript to the end of its turn. */
export function upsertTranscriptMediaSegment(timeline: AcpTimeline, media: TranscriptMedia): AcpTimeline {
  const { turnId, evidenceId, attachments, source } = media
  const isUser = (id: string, messageId?: string) => {
    const item = timeline.itemsById.get(id)
    if (item?.kind !== "message-segment" || item.role !== "user") return false
    return messageId === undefined || item.messageId === messageId
  }
  const anchor = timeline.itemOrder.findLastIndex(id => isUser(id, turnId))
  if (anchor === -1) return timeline
  const next = timeline.itemOrder.find((id, index) => index > anchor && isUser(id))

  const changed = changeTimeline(timeline, draft => {
    for (const id of timeline.itemOrder) {
      const item = draft.item(id)
      if (item?.kind !== "message-segment") continue
      if (item.compat?.source === source && item.compat.evidenceId === evidenceId) draft.remove(id)
    }
    const messageId = `compat:brantlix-media:${evidenceId}`
    const position = next === undefined ? undefined : draft.order.indexOf(next)
    putSegment(draft, messageId, attachments, { source, evidenceId }, position)
  })
  return dedupeTimelineAttachments(changed)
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
