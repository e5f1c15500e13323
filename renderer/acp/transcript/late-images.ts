import { startedTaskId } from "../../chat-state/image-task-ids.ts"
import type { AcpMessageSegment, AcpTimelineItem } from "../timeline/types.ts"
import { visiblePart } from "./visible-part.ts"

type Items = readonly AcpTimelineItem[]

const isImage = (item: AcpTimelineItem | undefined): item is AcpMessageSegment =>
  item?.kind === "message-segment" && item.compat?.source === "image-generation"

/**
 * Separates late images from the other items. They arrive long after their tool call, when the reader is somewhere
 * else, and are drawn in the row of the call, so that no row is added above the view and no group of calls is split. If
 * a single line follows these calls and ends the turn, it mostly announces the images: then they are drawn in its row,
 * below it.
 */
export function imagesByCall(
  items: Items,
  isRunning = false,
): {
  items: Items
  imagesOf(rowItems: Items): AcpMessageSegment[] | undefined
} {
  const images = new Map<AcpTimelineItem, AcpMessageSegment[]>()
  const others: AcpTimelineItem[] = []
  for (const item of items) {
    const last = others.at(-1)
    if (isImage(item) && last?.kind === "tool-call") images.set(last, [...(images.get(last) ?? []), item])
    else others.push(item)
  }
  if (images.size === 0) return { items, imagesOf: () => undefined }

  const imagesOf = (rowItems: Items) => {
    const found = rowItems.flatMap(item => images.get(item) ?? [])
    return found.length > 0 ? found : undefined
  }
  const steps = others.filter(({ kind }) => kind !== "thought")
  const last = steps.pop()
  // A growing text may become longer than a line.
  if (!isRunning && last && isSingleLine(last)) {
    const requests = steps.slice(steps.findLastIndex(step => !hasStartedImageTask(step)) + 1)
    const above = imagesOf(requests)
    for (const request of requests) images.delete(request)
    if (above) images.set(last, above)
  }
  return { items: others, imagesOf }
}

const hasStartedImageTask = (item: AcpTimelineItem) =>
  item.kind === "tool-call" &&
  item.outputParts.some(part => part.kind === "markdown" && startedTaskId(part.text))

const maxLineLength = 160

function isSingleLine(item: AcpTimelineItem): boolean {
  if (item.kind !== "message-segment" || item.compat || item.parts.length !== 1) return false
  const [part] = item.parts
  const text = (part?.kind === "markdown" && visiblePart(part)?.text.trim()) || ""
  return text !== "" && text.length <= maxLineLength && !text.includes("\n")
}
