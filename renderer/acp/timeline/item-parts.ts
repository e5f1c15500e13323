import type { AcpMessagePart, AcpTimelineItem } from "./types.ts"

type Parts = readonly AcpMessagePart[]

/** Returns the parts of a message or thought, or a tool call's output. */
export function partsOf(item: AcpTimelineItem | undefined): Parts {
  if (item?.kind === "tool-call") return item.outputParts
  return item?.kind === "message-segment" || item?.kind === "thought" ? item.parts : []
}

/** Returns the item with changed parts, or the same object if no part changed. */
export function mapParts<Item extends AcpTimelineItem>(item: Item, change: (parts: Parts) => Parts): Item {
  const parts = partsOf(item)
  if (parts.length === 0) return item
  const changed = change(parts)
  if (changed.length === parts.length && changed.every((part, index) => part === parts[index])) return item
  return { ...item, [item.kind === "tool-call" ? "outputParts" : "parts"]: changed }
}
