import type { ImageBlock, TextBlock } from "../protocol/messages.ts"
import type { CallOptions } from "./language-model.ts"
import { commonTypes, readImage } from "./read-image.ts"

type Parts = Extract<CallOptions["prompt"][number], { role: "user" }>["content"]

type ImageOptions = {
  /** The reason for leaving out the images, as the model reads it. */
  hiddenReason?: string
  onlyCommonTypes?: boolean
  /** The maximum length of an image's sides, in pixels. */
  side: number
}

/**
 * Converts the content of a user message to the SDK's format. Puts each image after its path, which tools need. If it
 * can't be sent, the reason takes its place.
 */
export async function userParts(
  blocks: (TextBlock | ImageBlock)[],
  { hiddenReason, onlyCommonTypes, side }: ImageOptions,
): Promise<Parts> {
  const parts = blocks.map(async (block): Promise<Parts> => {
    if (block.type === "text") return [{ type: "text", text: block.text.toWellFormed() }]
    const imageNote = (reason = "") => ({ type: "text" as const, text: `[Picture ${block.path}${reason}]` })
    if (hiddenReason) return [imageNote(`, ${hiddenReason}`)]
    const image = await readImage(block.path, side).catch(() => "gone" as const)
    if (image === "gone") return [imageNote(", which is gone")]
    if (!image) return [imageNote(", which holds no picture")]
    const { mediaType, data } = image
    if (onlyCommonTypes && !commonTypes.includes(mediaType))
      return [
        imageNote(
          ", which this model can see only as a JPEG: convert it with a command, and read the result",
        ),
      ]
    const smaller = image.originalSize && `, made smaller from ${image.originalSize}: ${howToSeeAll}`
    return [imageNote(smaller), { type: "file", mediaType, data: { type: "data", data } }]
  })
  return (await Promise.all(parts)).flat()
}

const howToSeeAll = "to read its letters, cut it into parts with a command, and read those"

/** Some endpoints accept only one text per message, and some reject an empty one. */
export function joinTexts(parts: Parts): Parts {
  const joined: Parts = []
  for (const part of parts) {
    const last = joined.at(-1)
    if (part.type !== "text") joined.push(part)
    else if (last?.type === "text") last.text += `\n\n${part.text}`
    else if (part.text.trim()) joined.push(part)
  }
  return joined.length ? joined : [{ type: "text", text: "(nothing)" }]
}
