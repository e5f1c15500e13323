import { changeTimeline } from "../timeline/draft.ts"
import type { AcpImagePart, AcpMessagePart, AcpMessageSegment, AcpTimeline } from "../timeline/types.ts"

const hexUnits = (text: string) =>
  Array.from({ length: text.length }, (_, index) =>
    text.charCodeAt(index).toString(16).padStart(4, "0"),
  ).join("")

/** Returns the id of the message that shows the images of an evidence key. */
export const imageMessageId = (key: string) => `compat:image-generation:${hexUnits(key)}`
export const imageItemId = (key: string) => `${imageMessageId(key)}:0`

const identities = (parts: readonly AcpMessagePart[]) =>
  parts
    .flatMap(part => (part.kind === "image" && part.mediaIdentity) || [])
    .sort()
    .join()

/** Finds a message that already shows exactly these images, under another key. */
export function findImageSegmentByMedia(
  { itemOrder, itemsById }: AcpTimeline,
  images: readonly AcpImagePart[],
): AcpMessageSegment | undefined {
  const wanted = identities(images)
  if (!wanted) return undefined
  for (const id of itemOrder) {
    const item = itemsById.get(id)
    if (item?.kind !== "message-segment" || item.compat?.source !== "image-generation") continue
    if (identities(item.parts) === wanted) return item
  }
}

export function replaceImageGenerationCaption(
  timeline: AcpTimeline,
  itemId: string,
  text: string,
): AcpTimeline {
  return changeTimeline(timeline, draft => {
    const item = draft.item(itemId)
    if (item?.kind !== "message-segment") return
    const caption = { kind: "markdown", text } as const
    const index = item.parts.findIndex(({ kind }) => kind === "markdown")
    draft.put({ ...item, parts: index < 0 ? [caption, ...item.parts] : item.parts.with(index, caption) })
  })
}
