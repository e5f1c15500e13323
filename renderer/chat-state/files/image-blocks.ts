import { contentBlocks, messageFields, nonEmptyText } from "../message-text/message-content.ts"
import type { AttachedFile, ContentBlock } from "../types.ts"

/** Returns the images in a message's content, including those in its tool results. */
export const imageBlocksToAttachments = (content: unknown): AttachedFile[] =>
  contentBlocks(content).flatMap(block => {
    if (block.type === "tool_result" || block.type === "toolResult") {
      return imageBlocksToAttachments(block.content)
    }
    return block.type === "image" ? (imageOf(block) ?? []) : []
  })

function imageOf(block: ContentBlock): AttachedFile | undefined {
  if (block.source) {
    const source = messageFields(block.source)
    const [type, data, url] = [source.media_type, source.data, source.url].map(nonEmptyText)
    if (source.type === "url" && url) return image(type, url)
    return source.type === "base64" && data ? image(type, dataUrl(type, data)) : undefined
  }
  const [type, data, url, alt] = [block.mimeType, block.data, block.url, block.alt].map(nonEmptyText)
  if (data) return image(type, dataUrl(type, data))
  return url
    ? { ...image(type, null), fileName: alt ?? "image", gatewayUrl: url, source: "gateway-media" }
    : undefined
}

const dataUrl = (type = "image/jpeg", data: string) => `data:${type};base64,${data}`

const image = (mimeType = "image/jpeg", preview: string | null): AttachedFile => ({
  fileName: "image",
  mimeType,
  fileSize: 0,
  preview,
})
