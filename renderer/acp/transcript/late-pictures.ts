import type { AcpMessageSegment, AcpTimelineItem, AcpToolCallItem } from "../timeline/types.ts"

type Items = readonly AcpTimelineItem[]

const isPicture = (item: AcpTimelineItem | undefined): item is AcpMessageSegment =>
  item?.kind === "message-segment" && item.compat?.source === "image-generation"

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
    if (isPicture(item) && last?.kind === "tool-call")
      pictures.set(last, [...(pictures.get(last) ?? []), item])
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

const longestLine = 160

/**
 * The last line of a turn says that its picture is being made, and would stand below the finished picture. Then it is
 * one of the turn's steps. A whole answer stays where it is.
 */
export function overtakenLine(items: Items): AcpMessageSegment | undefined {
  const last = items.at(-1)
  const before = items.slice(0, -1).findLast(({ kind }) => kind !== "thought")
  if (last?.kind !== "message-segment" || last.compat || !isPicture(before)) return undefined
  const isThere = before.parts.some(({ kind }) => kind === "image")
  const isLine = last.parts.every(
    part => part.kind === "markdown" && part.text.length <= longestLine && !part.text.trim().includes("\n"),
  )
  return isThere && isLine ? last : undefined
}
