import type { ResolvedAttachment } from "../../../common/host/files.ts"
import { dedupeTimelineAttachments } from "./dedupe-attachments.ts"
import { changeTimeline } from "./draft.ts"
import { mapParts, partsOf } from "./item-parts.ts"
import type { AcpAttachmentPart, AcpAttachmentReference, AcpMessagePart, AcpTimeline } from "./types.ts"

interface NewAttachment extends AcpAttachmentReference {
  messageId: string
  segmentIndex: number
  blockIndex: number
  source?: AcpAttachmentPart["source"]
  evidenceId?: string
  unavailableReason?: string
}

export function createAttachmentPart(fields: NewAttachment): AcpAttachmentPart {
  const { displayPath, mimeType, size, stagingId, transcriptMessageId, evidenceId } = fields
  return {
    kind: "attachment",
    attachmentId: `attachment:${fields.messageId}:${fields.segmentIndex}:${fields.blockIndex}`,
    reference: {
      uri: fields.uri,
      name: fields.name,
      ...(displayPath && { displayPath }),
      ...(mimeType && { mimeType }),
      ...(size !== undefined && { size }),
      ...(stagingId && { stagingId }),
      ...(transcriptMessageId && { transcriptMessageId }),
    },
    source: fields.source ?? "acp-resource",
    ...(evidenceId && { evidenceId }),
    access: fields.unavailableReason
      ? { status: "unavailable", reason: fields.unavailableReason }
      : { status: "pending" },
  }
}

/** Returns a key that is equal for attachments with the same file and details. */
export function attachmentFingerprint({ source, reference, evidenceId }: AcpAttachmentPart): string {
  const { uri, stagingId, transcriptMessageId, name, mimeType, size } = reference
  return JSON.stringify(
    [source, uri, stagingId, transcriptMessageId, name, mimeType, size, evidenceId].map(
      value => value ?? null,
    ),
  )
}

export interface PendingAttachment {
  itemId: string
  partIndex: number
  fingerprint: string
  attachment: AcpAttachmentPart
}

export function listPendingAttachments(timeline: AcpTimeline): PendingAttachment[] {
  return pendingIn(timeline, timeline.itemOrder)
}

/**
 * Returns the attachments that are pending in `after` and weren't in `before`. So each is requested only once as long
 * as its details stay the same.
 */
export function newlyPendingAttachments(before: AcpTimeline, after: AcpTimeline): PendingAttachment[] {
  const pending = pendingIn(after, after.itemsById.changedSince(before.itemsById))
  if (pending.length === 0) return []
  const known = new Set(listPendingAttachments(before).map(pendingKey))
  return pending.filter(entry => !known.has(pendingKey(entry)))
}

function pendingIn(timeline: AcpTimeline, itemIds: readonly string[]): PendingAttachment[] {
  return itemIds.flatMap(itemId =>
    partsOf(timeline.itemsById.get(itemId)).flatMap((part, partIndex) =>
      part.kind === "attachment" && part.access.status === "pending"
        ? { itemId, partIndex, fingerprint: attachmentFingerprint(part), attachment: part }
        : [],
    ),
  )
}

function pendingKey({ attachment, fingerprint }: PendingAttachment): string {
  return `${attachment.attachmentId}\n${fingerprint}`
}

interface Resolution {
  attachmentId: string
  /**
   * The fingerprint at the time of the request. If the attachment has changed since, the result is outdated and
   * ignored.
   */
  expectedFingerprint: string
  result: ResolvedAttachment
}

export function applyAttachmentResolution(timeline: AcpTimeline, resolution: Resolution): AcpTimeline {
  const { attachmentId, expectedFingerprint, result } = resolution
  const resolved = changeParts(timeline, part =>
    part.kind === "attachment" &&
    part.attachmentId === attachmentId &&
    attachmentFingerprint(part) === expectedFingerprint
      ? withResolution(part, result)
      : part,
  )
  return resolved === timeline ? timeline : dedupeTimelineAttachments(resolved)
}

export function withResolution(part: AcpAttachmentPart, result: ResolvedAttachment): AcpAttachmentPart {
  if (!result.ok) {
    const reference = { ...part.reference, name: result.displayName }
    return { ...part, reference, access: { status: "unavailable", reason: result.error } }
  }
  const { identity, target, mimeType, displayName, displayPath } = result
  const size = result.size !== undefined && { size: result.size }
  return {
    ...part,
    reference: {
      ...part.reference,
      name: displayName,
      ...(displayPath && { displayPath }),
      mimeType,
      ...size,
    },
    access: { status: "available", identity, target, mimeType, ...size },
  }
}

/** Changes the generation of all file references: the host knows a chat's files only under that of its latest load. */
export function moveTimelineToGeneration(timeline: AcpTimeline, generation: number): AcpTimeline {
  if (timeline.loadGeneration === generation) return timeline
  const moved = changeParts(timeline, part => {
    if (part.kind === "image" && part.fileRef) return { ...part, fileRef: { ...part.fileRef, generation } }
    if (part.kind !== "attachment" || part.access.status !== "available") return part
    const { target } = part.access
    const access = { ...part.access, target: { ...target, ref: { ...target.ref, generation } } }
    return { ...part, access }
  })
  return { ...moved, loadGeneration: generation }
}

function changeParts(timeline: AcpTimeline, change: (part: AcpMessagePart) => AcpMessagePart): AcpTimeline {
  return changeTimeline(timeline, draft => {
    for (const id of timeline.itemOrder) {
      const item = timeline.itemsById.get(id)
      if (item) draft.put(mapParts(item, parts => parts.map(change)))
    }
  })
}
