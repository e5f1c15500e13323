import { changeTimeline } from "./draft.ts"
import { isWithdrawn } from "./group-turns.ts"
import { mapParts, partsOf } from "./item-parts.ts"
import type { AcpAttachmentPart, AcpMessagePart, AcpTimeline, AcpTimelineItem } from "./types.ts"

/**
 * Removes repeated attachments: a turn can get the same file with the prompt, from the agent and from the gateway's
 * transcript. It is shown once on the user's side and once on the agent's, and not at all as an attachment if that side
 * already shows it as an image.
 */
export function dedupeTimelineAttachments(timeline: AcpTimeline): AcpTimeline {
  const repeated = new Set<AcpMessagePart>()
  /** Consecutive items of one side. */
  let section: AcpTimelineItem[] = []
  for (const id of timeline.itemOrder) {
    const item = timeline.itemsById.get(id)
    // A withdrawn message is hidden, so its files don't count as shown: the message that replaced it mostly has the
    // same ones.
    if (!item || isWithdrawn(item)) continue
    if (section.length > 0 && isUserSide(section[0]!) !== isUserSide(item)) {
      findRepeated(section, repeated)
      section = []
    }
    section.push(item)
  }
  findRepeated(section, repeated)
  if (repeated.size === 0) return timeline
  return changeTimeline(timeline, draft => {
    for (const id of timeline.itemOrder) {
      const item = timeline.itemsById.get(id)
      if (item) draft.put(mapParts(item, parts => parts.filter(part => !repeated.has(part))))
    }
  })
}

function isUserSide(item: AcpTimelineItem): boolean {
  return item.kind === "message-segment" && item.role === "user"
}

function findRepeated(section: readonly AcpTimelineItem[], repeated: Set<AcpMessagePart>): void {
  const parts = section.flatMap(partsOf)
  const images = new Set(parts.map(part => part.kind === "image" && part.mediaIdentity))
  const kept = new Map<string, AcpAttachmentPart>()
  for (const part of parts) {
    if (part.kind !== "attachment" || part.access.status !== "available") continue
    const { identity } = part.access
    const earlier = kept.get(identity)
    if (images.has(identity) || (earlier && priority(part) <= priority(earlier))) {
      repeated.add(part)
      continue
    }
    if (earlier) repeated.add(earlier)
    kept.set(identity, part)
  }
}

/** An attachment from the conversation itself has more details than one from the transcript. */
function priority({ source }: AcpAttachmentPart): number {
  return source === "acp-resource" ? 2 : 1
}
