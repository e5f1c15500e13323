/*
 * Turns a list of file requests into previews and sizes, under the same keys that the page sent. A
 * request leads to an attachment, a path or an image sent by the gateway, and each kind has its
 * own way to find the file. Paths and sent images then share one function that reads the file and
 * falls back to the cached preview. Attachments are read through the access object instead, and
 * can be left out of the answer.
 */
import { stat } from "node:fs/promises"
import type { AttachmentFileRef } from "../../../common/file-refs.ts"
import type { Thumbnail } from "../../../common/host/media.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { imageBufferToDataUrl } from "../../chat/attachments/image-preview.ts"
import { readImagePreviewCache, writeImagePreviewCache } from "../../chat/attachments/image-preview-cache.ts"
import type { AttachmentAccess } from "../../chat/attachments/types.ts"
import { unknownMimeType } from "../../chat/mime-types.ts"
import { isDriveResponsive } from "../../core/files/network-drives.ts"
import { findFile } from "./find-file.ts"
import { findSentFile } from "./find-sent-file.ts"
import { previewFromImageFile } from "./preview.ts"

type Files = Pick<AttachmentAccess, "resolveAttachment" | "readAttachmentBinary">

const emptyThumbnail: Thumbnail = { preview: null, fileSize: 0 }
const isImage = (mimeType: string) => mimeType.startsWith("image/")
const isFilled = (value: unknown): value is string => typeof value === "string" && value !== ""

/**
 * Returns a function that makes small images of files. A file that can't be drawn gets none, and never makes the whole
 * request fail.
 */
export const createThumbnails =
  (files: Files) =>
  async (payload: unknown): Promise<Record<string, Thumbnail>> => {
    // Accepts both { paths: [...] } and the bare list; anything else gives an empty answer.
    const paths = isPlainObject(payload) ? payload.paths : payload
    const thumbnails = new Map<string, Thumbnail>()
    // Works through the requests one after another, so a single image is decoded at a time. If a
    // key occurs twice, the later result wins.
    for (const request of Array.isArray(paths) ? paths : []) {
      if (!isPlainObject(request)) continue
      const mimeType = typeof request.mimeType === "string" ? request.mimeType : unknownMimeType
      const { attachmentFileRef, key, filePath, gatewayUrl } = request
      // The order matters if a request has several fields: an attachment reference comes first,
      // then the path, then the gateway's address.
      if (isPlainObject(attachmentFileRef)) {
        const thumbnail = await thumbnailOfAttachment(files, attachmentFileRef, key, mimeType)
        // The cast holds because a thumbnail is returned only after the key was found to be a
        // string.
        if (thumbnail) thumbnails.set(key as string, thumbnail)
      } else if (isFilled(filePath)) thumbnails.set(filePath, await thumbnailOfFile(filePath, mimeType))
      else if (isFilled(gatewayUrl)) thumbnails.set(gatewayUrl, await thumbnailOfSentFile(gatewayUrl))
    }
    return Object.fromEntries(thumbnails)
  }

/** Returns undefined unless the reference leads to exactly the file that the page means. */
async function thumbnailOfAttachment(
  files: Files,
  fields: object,
  key: unknown,
  mimeType: string,
): Promise<Thumbnail | undefined> {
  const ref = fields as AttachmentFileRef
  // The key must be 64 lower-case hex digits, the form that the identity is compared in below.
  if (typeof key !== "string" || !/^[\da-f]{64}$/.test(key)) return undefined
  const found = await files.resolveAttachment({ ref })
  // A mismatch or a remote target leaves the key out of the answer. A file that matches but can't
  // be read gets an empty thumbnail instead.
  if (!found.ok || found.identity !== key || found.target.kind !== "local") return undefined
  const file = await files.readAttachmentBinary({ ref })
  if (!file.ok) return emptyThumbnail
  // The type in the request takes precedence, and that of the file is used if the request had
  // none.
  const type = mimeType === unknownMimeType ? file.mimeType : mimeType
  const preview = isImage(type) ? await imageBufferToDataUrl(Buffer.from(file.data), type) : null
  return { preview, fileSize: file.size }
}

async function thumbnailOfFile(filePath: string, mimeType: string): Promise<Thumbnail> {
  const path = await findFile(filePath)
  // The drive is checked before the file's size and content are read, so an unresponsive one gives
  // an empty thumbnail instead of holding up the requests after it.
  return path && (await isDriveResponsive(path)) ? thumbnailOf(path, mimeType) : emptyThumbnail
}

/** The preview is cached, since the gateway may delete a file after sending it. */
async function thumbnailOfSentFile(address: string): Promise<Thumbnail> {
  const file = await findSentFile(address)
  if (!file) return emptyThumbnail
  const thumbnail = await thumbnailOf(file.path, file.mimeType)
  try {
    await writeImagePreviewCache(file.path, thumbnail.preview)
    return thumbnail
  } catch {
    // If the cache can't be written, the preview is still returned, but with a size of 0, as for a
    // file that is gone.
    return { ...thumbnail, fileSize: 0 }
  }
}

async function thumbnailOf(path: string, mimeType: string): Promise<Thumbnail> {
  // Reading a device or a pipe would never end.
  const fileSize = await stat(path).then(
    file => (file.isFile() ? file.size : undefined),
    () => undefined,
  )
  // The cache is asked both when the file is gone and when it exists but gives no preview. A sent
  // image that was deleted thus keeps its preview with a size of 0, while a type other than an
  // image gets no preview but its real size.
  const preview = isImage(mimeType)
    ? ((fileSize === undefined ? null : await previewFromImageFile(path, mimeType)) ??
      (await readImagePreviewCache(path)))
    : null
  return { preview, fileSize: fileSize ?? 0 }
}
