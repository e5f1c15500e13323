import type { TimelineDraft } from "./draft.ts"
import type { AcpAttachmentPart, AcpMessagePart, AcpMessageSegment } from "./types.ts"

type Role = AcpMessageSegment["role"]

/**
 * Returns the id of the message that a chunk without one belongs to: the message that is still streaming, or a new one.
 */
export function defaultMessageId(draft: TimelineDraft, role: Role): string {
  const last = draft.lastItem
  const streams =
    last?.kind === "message-segment" && last.role === role && draft.openSegment(last.messageId) === last.id
  return streams ? last.messageId : `${role}:message:${draft.length}`
}

/** Returns the message's open segment, or adds a new one. */
export function ensureOpenSegment(draft: TimelineDraft, role: Role, messageId: string): AcpMessageSegment {
  const open = draft.item(draft.openSegment(messageId))
  if (open?.kind === "message-segment" && open.role === role) return open
  const segmentIndex = draft.segmentCount(messageId)
  const segment: AcpMessageSegment = {
    kind: "message-segment",
    id: `${messageId}:${segmentIndex}`,
    role,
    messageId,
    segmentIndex,
    parts: [],
    blockCount: 0,
  }
  draft.put(segment)
  draft.setOpenSegment(messageId, segment.id)
  draft.setSegmentCount(messageId, segmentIndex + 1)
  return segment
}

export function findUserSegment(draft: TimelineDraft, messageId: string): AcpMessageSegment | undefined {
  for (let index = 0; index < draft.segmentCount(messageId); index++) {
    const item = draft.item(`${messageId}:${index}`)
    if (item?.kind === "message-segment" && item.role === "user") return item
  }
}

export function hasLaterPrompt(draft: TimelineDraft, itemId: string): boolean {
  return draft.order.slice(draft.order.indexOf(itemId) + 1).some(id => {
    const item = draft.item(id)
    return item?.kind === "message-segment" && item.role === "user" && !item.queued
  })
}

type Parts = readonly AcpMessagePart[]

/** Adds a chunk's part. The user's text stays one part, even if files arrive in between. */
export function foldPart(role: Role, parts: Parts, part: AcpMessagePart): Parts {
  if (part.kind === "attachment") {
    const index = parts.findIndex(
      known => known.kind === "attachment" && known.attachmentId === part.attachmentId,
    )
    const known = parts[index]
    if (known?.kind === "attachment") return parts.with(index, carryAvailability(known, part))
  }
  if (part.kind === "markdown") {
    const index = role === "user" ? parts.findIndex(({ kind }) => kind === "markdown") : parts.length - 1
    const text = parts[index]
    if (text?.kind === "markdown") return parts.with(index, { ...text, text: text.text + part.text })
  }
  return [...parts, part]
}

/** Returns the newer copy of an attachment. If the host has already found the file, it needn't search again. */
export function carryAvailability(previous: AcpAttachmentPart, next: AcpAttachmentPart): AcpAttachmentPart {
  const { uri, stagingId, displayPath } = previous.reference
  const isSame = uri === next.reference.uri && stagingId === next.reference.stagingId
  if (!isSame || previous.access.status !== "available") return next
  return {
    ...next,
    access: previous.access,
    reference: { ...next.reference, ...(displayPath && { displayPath }) },
  }
}

/** Replaces an optimistic prompt with the agent's copy. Attachments that the copy doesn't have yet stay. */
export function mergeConfirmedParts(optimistic: Parts, confirmed: Parts): Parts {
  const known = new Map(optimistic.map(part => [identityKey(part), part]))
  const keys = new Set(confirmed.map(identityKey))
  return [
    ...confirmed.map(part => {
      const previous = known.get(identityKey(part))
      return part.kind === "attachment" && previous?.kind === "attachment"
        ? carryAvailability(previous, part)
        : part
    }),
    ...optimistic.filter(part => part.kind !== "markdown" && !keys.has(identityKey(part))),
  ]
}

/** Returns undefined for a text, which has no identity. */
function identityKey(part: AcpMessagePart): string | undefined {
  switch (part.kind) {
    case "attachment": {
      const { uri, name, mimeType = "", stagingId = "" } = part.reference
      return `attachment:${uri}:${name}:${mimeType}:${stagingId}`
    }
    case "image":
      return `image:${part.source}:${part.mimeType ?? ""}`
    case "error":
      return `error:${part.message}`
  }
}
