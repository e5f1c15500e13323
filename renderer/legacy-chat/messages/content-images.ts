/*
 * Turns the images in a message's content into sources for the cards, and picks the one image that
 * the copy button takes.
 */
import { extractImages } from "../../chat-state/message-text/extract-images.ts"
import { isLocalMediaUrl } from "../../chat-state/message-text/media-references.ts"
import type { AttachedFile, ChatMessage } from "../../chat-state/types.ts"
import type { MediaSource } from "../media/media-source.ts"

/** Returns the images in the message's own content. */
export const contentImagesOf = (message: ChatMessage): MediaSource[] =>
  extractImages(message).flatMap(image => {
    const { mimeType } = image
    const needsConsent = message.role !== "user"
    if ("url" in image) {
      // The empty array makes `flatMap` drop the image.
      return isLocalMediaUrl(image.url) ? [] : { src: image.url, fileName: "image", mimeType, needsConsent }
    }
    // Inline data cause no request, so consent isn't needed. `base64` is kept beside `src` so that
    // a download can use it as it is.
    const src = `data:${mimeType};base64,${image.data}`
    return { src, fileName: "image", mimeType, base64: image.data }
  })

/** Returns the image that the copy button copies instead of the text. */
export function imageToCopy(files: readonly AttachedFile[], images: readonly MediaSource[]) {
  // Files come before content images. A preview counts only as a data URL; otherwise the file
  // needs a path.
  const file = files.find(
    ({ mimeType, filePath, preview }) =>
      mimeType.startsWith("image/") && (filePath || preview?.startsWith("data:")),
  )
  if (file) return { filePath: file.filePath, preview: file.preview, mimeType: file.mimeType }
  // An image that has only a web address isn't offered, and the result is then undefined.
  const image = images.find(({ base64 }) => base64) ?? images.find(({ src }) => src.startsWith("data:"))
  return image && { base64: image.base64, preview: image.src, mimeType: image.mimeType }
}
