import { isLocalMediaUrl } from "./media-references.ts"
import { contentBlocks, type MessageFields, messageFields, nonEmptyText } from "./message-content.ts"

/** `data` is base64, without the head of a data URL. */
export type ExtractedImage = { mimeType: string } & ({ data: string } | { url: string })

/** Returns the images in a message's content, except those that only this machine or its gateway can open. */
export function extractImages(message: unknown): ExtractedImage[] {
  return contentBlocks(messageFields(message).content)
    .filter(({ type }) => type === "image")
    .flatMap(block => {
      if (block.source) return sourceImage(messageFields(block.source))
      const data = nonEmptyText(block.data)
      return data ? { mimeType: nonEmptyText(block.mimeType) ?? "image/jpeg", data } : []
    })
}

function sourceImage(source: MessageFields): ExtractedImage | [] {
  const [mimeType, data, url] = [source.media_type, source.data, source.url].map(nonEmptyText)
  if (source.type === "base64" && mimeType && data) return { mimeType, data }
  if (source.type === "url" && url && !isLocalMediaUrl(url))
    return { mimeType: mimeType ?? "image/jpeg", url }
  return []
}
