import type { AcpMessagePart, AcpTimelineItem } from "./types.ts"

type Parts = readonly AcpMessagePart[]

/** A message's or thought's parts, or what a tool call put out. */
export function partsOf(item: AcpTimelineItem | undefined): Parts {
  if (item?.kind === "tool-call") return item.outputParts
  return item?.kind === "message-segment" || item?.kind === "thought" ? item.parts : []
}

/** The item with changed parts, or the same item when they are the same. */
export function mapParts<Item extends AcpTimelineItem>(item: Item, change: (parts: Parts) => Parts): Item {
  const parts = partsOf(item)
  if (parts.length === 0) return item
  const changed = change(parts)
  if (changed.length === parts.length && changed.every((part, index) => part === parts[index])) return item
  return { ...item, [item.kind === "tool-call" ? "outputParts" : "parts"]: changed }
}
