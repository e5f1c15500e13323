import { extname } from "node:path"
import type { ChatMediaItem } from "../../common/file-refs.ts"
import { isPlainObject } from "../../common/plain-object.ts"
import { stringOrEmpty } from "../core/text-of.ts"
import { promptMediaTypes, unknownMimeType } from "./mime-types.ts"

export const inlineImageTypes = new Set(["image/png", "image/jpeg", "image/bmp", "image/webp"])

/** Media that are described in words for a model that doesn't support them. */
export const describableMediaTypes = new Set([
  ...inlineImageTypes,
  "video/mp4",
  "video/webm",
  "video/quicktime",
  "audio/mpeg",
  "audio/mp3",
  "audio/wav",
  "audio/ogg",
  "audio/aac",
  "audio/flac",
  "audio/m4a",
  "audio/mp4",
  "audio/x-m4a",
])

export function mimeTypeForExtension(path: string, name?: string): string {
  return promptMediaTypes[extname(name || path).toLowerCase()] ?? unknownMimeType
}

/** Returns the attached files that have a path, documents included, and fills in missing names and types. */
export function normalizeChatMedia(value: unknown): ChatMediaItem[] {
  if (!Array.isArray(value)) return []
  return value.flatMap(item => {
    const filePath = isPlainObject(item) && stringOrEmpty(item.filePath)
    if (!filePath) return []
    const fileName = stringOrEmpty(item.fileName) || filePath.split(/[/\\]/).at(-1) || "file"
    const given = stringOrEmpty(item.mimeType) || unknownMimeType
    const mimeType = given === unknownMimeType ? mimeTypeForExtension(filePath, fileName) : given
    const stagingId = stringOrEmpty(item.stagingId)
    return [{ filePath, fileName, mimeType, ...(stagingId && { stagingId }) }]
  })
}
