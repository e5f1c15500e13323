import type { TimelineDraft } from "./draft.ts"
import type { AcpTimelineItem } from "./types.ts"

const isSaid = (item: AcpTimelineItem | undefined) => item?.kind === "message-segment" && !item.compat

/** Lets a new message go on with the text before it, which was cut: for the reader both are one. */
export function goOnWithText(draft: TimelineDraft, messageId: string): void {
  if (draft.segmentCount(messageId) > 0) return
  const order = draft.order.slice(0, draft.length)
  const place = order.findLastIndex(id => isSaid(draft.item(id)))
  const text = draft.item(order[place])
  if (text?.kind !== "message-segment" || text.role !== "assistant") return

  let thought = draft.item(order[place - 1])
  for (const id of order.slice(place + 1)) {
    const item = draft.item(id)
    // It told what was waited for, and that is over. The message's own calls have no result before its text.
    if (item?.kind === "tool-call" && item.status === "completed") draft.remove(id)
    if (item?.kind !== "thought" || thought?.kind !== "thought") continue
    // Below a long thought nobody would see the text grow.
    thought = { ...thought, parts: [...thought.parts, ...item.parts] }
    draft.put(thought)
    draft.remove(id)
  }
  draft.setOpenSegment(messageId, text.id)
  draft.setSegmentCount(messageId, 1)
}
