import { mapParts, partsOf } from "./item-parts.ts"
import type { AcpAttachmentPart, AcpMessageSegment, AcpTimeline, AcpTimelineItem } from "./types.ts"

export interface AcpUserGroup {
  kind: "user"
  id: string
  /** The messages without their attachments. */
  items: readonly AcpMessageSegment[]
  attachments: readonly AcpAttachmentPart[]
}

export interface AcpAssistantTurn {
  kind: "assistant-turn"
  id: string
  /** The id of the prompt that the turn answers. */
  userMessageId?: string
  items: readonly AcpTimelineItem[]
  attachments: readonly AcpAttachmentPart[]
}

export type AcpTurnGroup = AcpUserGroup | AcpAssistantTurn

/** Caches the latest result. */
let last: { timeline: AcpTimeline; sections: AcpTimelineItem[][]; groups: AcpTurnGroup[] } | undefined

/**
 * Groups the timeline into the user's messages and the agent's turns. A group with unchanged items stays the same
 * object, so that its views don't re-render.
 */
export function groupTimelineTurns(timeline: AcpTimeline): AcpTurnGroup[] {
  const sections = updateLastItem(timeline) ?? splitBySide(timeline)
  const isSame = (index: number) =>
    sections[index] === last?.sections[index] && sections[index - 1] === last?.sections[index - 1]
  const groups = sections.map((section, index) =>
    isSame(index) ? last!.groups[index]! : groupOf(section, sections[index - 1]?.at(-1)),
  )
  last = { timeline, sections, groups }
  return groups
}

/**
 * Updates only the last item, since nothing else changes while a reply grows. Returns undefined if more has changed.
 */
function updateLastItem({ itemOrder, itemsById }: AcpTimeline): AcpTimelineItem[][] | undefined {
  if (!last || itemOrder !== last.timeline.itemOrder) return undefined
  const lastId = itemOrder.at(-1)
  const item = itemsById.get(lastId ?? "")
  const isOther = itemsById.changedSince(last.timeline.itemsById).some(id => id !== lastId)
  if (!item || isOther || isWithdrawn(item)) return undefined
  return [...last.sections.slice(0, -1), [...last.sections.at(-1)!.slice(0, -1), item]]
}

/** Splits the timeline into sections: consecutive items of the user, or of the agent. */
function splitBySide(timeline: AcpTimeline): AcpTimelineItem[][] {
  const sections: AcpTimelineItem[][] = []
  for (const id of timeline.itemOrder) {
    const item = timeline.itemsById.get(id)
    if (!item || isWithdrawn(item)) continue
    const section = sections.at(-1)
    if (section && isUserMessage(section[0]!) === isUserMessage(item)) section.push(item)
    else sections.push([item])
  }
  return sections
}

export const isWithdrawn = (item: AcpTimelineItem) =>
  item.kind === "message-segment" && item.withdrawn === true

function isUserMessage(item: AcpTimelineItem): item is AcpMessageSegment {
  return item.kind === "message-segment" && item.role === "user"
}

/** The latest group by its first item. */
const groups = new WeakMap<
  AcpTimelineItem,
  { section: AcpTimelineItem[]; userMessageId?: string; group: AcpTurnGroup }
>()

function groupOf(section: AcpTimelineItem[], before: AcpTimelineItem | undefined): AcpTurnGroup {
  const first = section[0]!
  const userMessageId = before && isUserMessage(before) ? before.messageId : undefined
  const known = groups.get(first)
  const isSame =
    known?.userMessageId === userMessageId &&
    known?.section.length === section.length &&
    known.section.every((item, index) => item === section[index])
  if (isSame) return known.group

  const attachments = section.flatMap(partsOf).filter(part => part.kind === "attachment")
  const group: AcpTurnGroup = section.every(isUserMessage)
    ? { kind: "user", id: `user-group:${first.id}`, items: section.map(withoutAttachments), attachments }
    : {
        kind: "assistant-turn",
        id: `assistant-turn:${first.id}`,
        ...(userMessageId !== undefined && { userMessageId }),
        items: section
          .map(withoutAttachments)
          .filter(item => item.kind !== "message-segment" || item.parts.length > 0),
        attachments,
      }
  groups.set(first, { section, userMessageId, group })
  return group
}

const stripped = new WeakMap<AcpTimelineItem, AcpTimelineItem>()

function withoutAttachments<Item extends AcpTimelineItem>(item: Item): Item {
  const known = stripped.get(item)
  if (known) return known as Item
  const rest = mapParts(item, parts => parts.filter(part => part.kind !== "attachment"))
  if (rest !== item) stripped.set(item, rest)
  return rest
}
