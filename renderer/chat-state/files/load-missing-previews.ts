import type { Thumbnail, ThumbnailRequest } from "../../../common/host/media.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { sleep } from "../../core/sleep.ts"
import { isDrawable } from "../../files/file-types.ts"
import { contentBlocksText } from "../message-text/message-content.ts"
import type { AttachedFile, ChatMessage } from "../types.ts"
import { cacheImage, saveImageCache } from "./image-cache.ts"
import { extractMediaAttachedMarkers } from "./media-markers.ts"

/** A file whose preview or size isn't loaded yet. */
interface Missing {
  file: AttachedFile
  /** The file's key in the host's response. */
  key: string
  request: ThumbnailRequest
}

/** Milliseconds before each try. An image that was just generated may be incomplete. */
const retryDelaysMs = [0, 300, 900, 1800]

const isImage = ({ mimeType }: AttachedFile) => isDrawable(mimeType)

/** Adds missing previews and sizes to the files of the given messages, in place. Returns whether anything changed. */
export async function loadMissingPreviews(messages: readonly ChatMessage[]): Promise<boolean> {
  let isChanged = false
  for (const delay of retryDelaysMs) {
    const missing = missingOf(messages)
    if (missing.length === 0 || (delay > 0 && !missing.some(({ file }) => isImage(file)))) return isChanged
    if (delay > 0) await sleep(delay)
    const paths = [...new Map(missing.map(({ key, request }) => [key, request])).values()]
    const thumbnails = await hostApi.media.thumbnails({ paths }).catch(error => {
      console.warn("[loadMissingPreviews] Failed:", error)
    })
    if (!thumbnails) return isChanged
    const found = missing.filter(({ file, key }) => applyThumbnail(file, key, thumbnails[key]))
    if (found.length > 0) {
      isChanged = true
      saveImageCache()
    }
  }
  for (const { file } of missingOf(messages)) {
    if (!isImage(file)) continue
    file.previewStatus = "unavailable"
    isChanged = true
  }
  return isChanged
}

function missingOf(messages: readonly ChatMessage[]): Missing[] {
  return messages.flatMap(message => {
    const { role, content, _attachedFiles = [] } = message
    const markers = role === "user" ? extractMediaAttachedMarkers(contentBlocksText(content)) : []
    return _attachedFiles.flatMap((file, index): Missing | [] => {
      const { gatewayUrl } = file
      // Without a type, the host returns no preview. It would return a whole file that it can't scale down, even if the
      // window can't draw it.
      const mimeType = isImage(file) ? file.mimeType : undefined
      const isComplete = isImage(file) ? file.preview || file.previewStatus : file.fileSize > 0
      const filePath = file.filePath ?? (gatewayUrl ? undefined : markers[index]?.filePath)
      if (isComplete) return []
      if (filePath) return { file, key: filePath, request: { filePath, mimeType } }
      return gatewayUrl ? { file, key: gatewayUrl, request: { gatewayUrl, mimeType } } : []
    })
  })
}

function applyThumbnail(file: AttachedFile, key: string, thumbnail: Thumbnail | undefined): boolean {
  if (!thumbnail?.preview && !thumbnail?.fileSize) return false
  if (thumbnail.preview) file.preview = thumbnail.preview
  if (thumbnail.fileSize) file.fileSize = thumbnail.fileSize
  delete file.previewStatus
  if (key !== file.gatewayUrl) cacheImage(key, { ...file })
  return true
}
