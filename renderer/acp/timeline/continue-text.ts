import type { TimelineDraft } from "./draft.ts"
import { isFallbackCall } from "./tool-groups.ts"
import type { AcpTimelineItem } from "./types.ts"

const isSaid = (item: AcpTimelineItem | undefined) => item?.kind === "message-segment" && !item.compat

/**
 * Makes a new message continue the text before it, which was truncated or interrupted: for the reader, both are one.
 */
export function continueText(draft: TimelineDraft, messageId: string): void {
  if (draft.segmentCount(messageId) > 0) return
  const order = draft.order.slice(0, draft.length)
  const textIndex = order.findLastIndex(id => isSaid(draft.item(id)))
  const text = draft.item(order[textIndex])
  if (text?.kind !== "message-segment" || text.role !== "assistant") return

  let thought = draft.item(order[textIndex - 1])
  for (const id of order.slice(textIndex + 1)) {
    const item = draft.item(id)
    // A completed call only shows a pause, which is over. The new message's own calls have no result before its
    // text.
    if (item?.kind === "tool-call" && item.status === "completed" && !isFallbackCall(item)) draft.remove(id)
    if (item?.kind !== "thought" || thought?.kind !== "thought") continue
    // Joins new reasoning with that above the text. Below the growing text, it would push the text out of view.
    thought = { ...thought, parts: [...thought.parts, ...item.parts] }
    draft.put(thought)
    draft.remove(id)
  }
  draft.setOpenSegment(messageId, text.id)
  draft.setSegmentCount(messageId, 1)
}
