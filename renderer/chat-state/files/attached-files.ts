import { percentDecoded } from "../../core/file-urls.ts"
import { fileBaseName } from "../../files/file-types.ts"
import type { AttachedFile } from "../types.ts"
import { chatImageCache } from "./image-cache.ts"
import { mimeTypeForUrl } from "./mime-types.ts"
import type { MediaRef } from "./path-scanners.ts"

type Source = AttachedFile["source"]

/** Returns the attachment for a file that a text names, with its preview and size if these are cached. */
export function attachedFileFromRef(ref: MediaRef, source: Source = "message-ref"): AttachedFile {
  const { filePath, mimeType, fileName = fileBaseName(filePath) } = ref
  const known = chatImageCache.get(filePath)
  if (known) return { ...known, filePath, source }
  return { ...newFile(fileName, mimeType), filePath, source }
}

export const newFile = (fileName: string, mimeType: string): AttachedFile => ({
  fileName: fileName || "file",
  mimeType,
  fileSize: 0,
  preview: null,
})

/** Returns the attachment for a file on the web. */
export function externalAttachment(
  { externalUrl, ...given }: { externalUrl: string; mimeType?: string; fileName?: string },
  source: Source = "tool-result",
): AttachedFile {
  const mimeType = given.mimeType || mimeTypeForUrl(externalUrl)
  const isImage = mimeType.startsWith("image/")
  const lastSegment = URL.parse(externalUrl)?.pathname.split("/").at(-1) ?? ""
  const fileName = given.fileName || percentDecoded(lastSegment) || (isImage ? "image" : "file")
  return { fileName, mimeType, fileSize: 0, preview: isImage ? externalUrl : null, externalUrl, source }
}

/** Windows paths are case-insensitive, and can have either slash. */
function pathKey(path: string): string {
  const key = path.replaceAll("/", "\\")
  return /^(?:[a-z]:\\|\\\\)/i.test(key) ? key.toLowerCase() : key
}

export function attachmentIdentityKey(file: AttachedFile): string {
  const { fileName, mimeType, filePath, gatewayUrl, externalUrl } = file
  if (filePath) return `path:${pathKey(filePath)}`
  if (gatewayUrl) return `gateway:${gatewayUrl}`
  if (externalUrl) return `external:${externalUrl}`
  return `file:${fileName.toLowerCase()}|${mimeType.toLowerCase()}`
}

/**
 * Whether two records are the same file. Images in tool results have no path or URL, and all have the same name, so
 * their data is compared.
 */
function isSameFile(one: AttachedFile, other: AttachedFile): boolean {
  const key = attachmentIdentityKey(one)
  if (key !== attachmentIdentityKey(other)) return false
  return !key.startsWith("file:") || !one.preview || !other.preview || one.preview === other.preview
}

type Files = readonly AttachedFile[] | undefined

/** Merges two lists without duplicates. A duplicate only fills in what the earlier record lacks. */
export function mergeAttachedFiles(first: Files, second: Files): AttachedFile[] | undefined {
  const merged = [...(first ?? [])]
  for (const file of second ?? []) {
    const index = merged.findIndex(known => isSameFile(known, file))
    if (index < 0) merged.push(file)
    else merged[index] = withMissingFields(merged[index]!, file)
  }
  return merged.length > 0 ? merged : undefined
}

const withMissingFields = (known: AttachedFile, more: AttachedFile): AttachedFile => ({
  ...known,
  preview: known.preview ?? more.preview,
  fileSize: known.fileSize || more.fileSize,
  ...(!known.previewStatus && more.previewStatus && { previewStatus: more.previewStatus }),
  ...(more.userVisible && { userVisible: true }),
})

/** Returns undefined for a file without a path or URL, which never counts as a duplicate. */
function attachmentDedupeKey({ externalUrl, filePath, gatewayUrl }: AttachedFile): string | undefined {
  if (externalUrl) return `external:${externalUrl}`
  if (filePath) return `path:${filePath}`
  return gatewayUrl && `gateway:${gatewayUrl}`
}

/** Adds a file to the list, unless it already has one with the same path or URL. */
export function pushUnique(files: AttachedFile[], file: AttachedFile): void {
  const key = attachmentDedupeKey(file)
  if (!key || !files.some(known => attachmentDedupeKey(known) === key)) files.push(file)
}

/**
 * Returns the candidates that aren't in `existing`, without duplicates. Files without a path or URL always count as
 * new.
 */
export function filterNewAttachments(existing: Files, candidates: readonly AttachedFile[]): AttachedFile[] {
  const all = [...(existing ?? [])]
  const known = all.length
  for (const file of candidates) pushUnique(all, file)
  return all.slice(known)
}

/** Removes duplicates among the files that tools deliver while the reply is being written. */
export function dedupeAttachments(files: readonly AttachedFile[]): AttachedFile[] {
  const kept = new Map<string, AttachedFile>()
  for (const file of files) {
    const { externalUrl, filePath, gatewayUrl, fileName, mimeType, preview } = file
    const key = externalUrl ?? filePath ?? gatewayUrl ?? `${fileName}|${mimeType}|${preview}`
    const known = kept.get(key)
    if (!known) kept.set(key, file)
    else if (file.userVisible) kept.set(key, { ...known, userVisible: true })
  }
  return [...kept.values()]
}
