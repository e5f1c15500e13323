import type { AcpMessageSegment, AcpTimelineItem } from "../timeline/types.ts"
import { writtenPart } from "./written-part.ts"

type Items = readonly AcpTimelineItem[]

const isPicture = (item: AcpTimelineItem | undefined): item is AcpMessageSegment =>
  item?.kind === "message-segment" && item.compat?.source === "image-generation"

/**
 * Pictures come long after their call, when the reader is somewhere else. They are drawn in the row of the call, so that
 * no row is added above the view and no group of calls is cut in two. Below a turn's last line, which mostly says that
 * they are being made, they are drawn in the row of that line.
 */
export function picturesByCall(
  items: Items,
  isRunning = false,
): {
  items: Items
  picturesOf(places: Items): AcpMessageSegment[] | undefined
} {
  const pictures = new Map<AcpTimelineItem, AcpMessageSegment[]>()
  const others: AcpTimelineItem[] = []
  for (const item of items) {
    const last = others.at(-1)
    if (isPicture(item) && last?.kind === "tool-call")
      pictures.set(last, [...(pictures.get(last) ?? []), item])
    else others.push(item)
  }
  const [call, line] = others.filter(({ kind }) => kind !== "thought").slice(-2)
  if (!isRunning && call && pictures.has(call) && isLine(line)) {
    pictures.set(line, pictures.get(call)!)
    pictures.delete(call)
  }
  return {
    items: pictures.size > 0 ? others : items,
    picturesOf(places) {
      const found = pictures.size > 0 ? places.flatMap(place => pictures.get(place) ?? []) : []
      return found.length > 0 ? found : undefined
    },
  }
}

const longestLine = 160

const isLine = (item: AcpTimelineItem | undefined): item is AcpMessageSegment =>
  item?.kind === "message-segment" &&
  !item.compat &&
  item.parts.every(
    part =>
      part.kind === "markdown" &&
      writtenPart(part) &&
      part.text.length <= longestLine &&
      !part.text.trim().includes("\n"),
  )
