import { mapParts, partsOf } from "./item-parts.ts"
import type { AcpAttachmentPart, AcpMessageSegment, AcpTimeline, AcpTimelineItem } from "./types.ts"

export interface AcpUserGroup {
  kind: "user"
  id: string
  /** Without their attachments. */
  items: readonly AcpMessageSegment[]
  attachments: readonly AcpAttachmentPart[]
}

export interface AcpAssistantTurn {
  kind: "assistant-turn"
  id: string
  /** The question that the turn answers. */
  userMessageId?: string
  items: readonly AcpTimelineItem[]
  attachments: readonly AcpAttachmentPart[]
}

export type AcpTurnGroup = AcpUserGroup | AcpAssistantTurn

/**
 * Cuts the timeline into what the user said and what the agent did about it. A group whose items are still the
 * same is the same object again, so that views need not draw it anew.
 */
export function groupTimelineTurns(timeline: AcpTimeline): AcpTurnGroup[] {
  const runs: AcpTimelineItem[][] = []
  for (const id of timeline.itemOrder) {
    const item = timeline.itemsById.get(id)
    if (!item) continue
    const run = runs.at(-1)
    if (run && isUserMessage(run[0]!) === isUserMessage(item)) run.push(item)
    else runs.push([item])
  }
  return runs.map((run, index) => groupOf(run, runs[index - 1]?.at(-1)))
}

function isUserMessage(item: AcpTimelineItem): item is AcpMessageSegment {
  return item.kind === "message-segment" && item.role === "user"
}

/** The last group that each first item began. */
const groups = new WeakMap<
  AcpTimelineItem,
  { run: AcpTimelineItem[]; userMessageId?: string; group: AcpTurnGroup }
>()

function groupOf(run: AcpTimelineItem[], before: AcpTimelineItem | undefined): AcpTurnGroup {
  const first = run[0]!
  const userMessageId = before && isUserMessage(before) ? before.messageId : undefined
  const known = groups.get(first)
  const isSame =
    known?.userMessageId === userMessageId &&
    known?.run.length === run.length &&
    known.run.every((item, index) => item === run[index])
  if (isSame) return known.group

  const attachments = run.flatMap(partsOf).filter(part => part.kind === "attachment")
  const group: AcpTurnGroup = run.every(isUserMessage)
    ? { kind: "user", id: `user-group:${first.id}`, items: run.map(withoutAttachments), attachments }
    : {
        kind: "assistant-turn",
        id: `assistant-turn:${first.id}`,
        ...(userMessageId !== undefined && { userMessageId }),
        items: run
          .map(withoutAttachments)
          .filter(item => item.kind !== "message-segment" || item.parts.length > 0),
        attachments,
      }
  groups.set(first, { run, userMessageId, group })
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
