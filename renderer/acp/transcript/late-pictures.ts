import type { AcpMessageSegment, AcpTimelineItem, AcpToolCallItem } from "../timeline/types.ts"

type Items = readonly AcpTimelineItem[]

/**
 * Pictures come long after their call, when the reader is somewhere else. They are drawn in the row of the call, so that
 * no row is added above the view and no group of calls is cut in two.
 */
export function picturesByCall(items: Items): {
  items: Items
  picturesOf(calls: readonly AcpToolCallItem[]): AcpMessageSegment[] | undefined
} {
  const pictures = new Map<AcpTimelineItem, AcpMessageSegment[]>()
  const others: AcpTimelineItem[] = []
  for (const item of items) {
    const last = others.at(-1)
    const isPicture = item.kind === "message-segment" && item.compat?.source === "image-generation"
    if (isPicture && last?.kind === "tool-call") pictures.set(last, [...(pictures.get(last) ?? []), item])
    else others.push(item)
  }
  return {
    items: pictures.size > 0 ? others : items,
    picturesOf(calls) {
      const found = pictures.size > 0 ? calls.flatMap(call => pictures.get(call) ?? []) : []
      return found.length > 0 ? found : undefined
    },
  }
}
