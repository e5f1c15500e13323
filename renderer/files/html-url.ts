import { fileExtensionOf, isHtmlExtension } from "./file-types.ts"
import type { OpenTarget } from "./open-modes.ts"
import { type PreviewFile, pathOnDisk, workspacePathOnDisk } from "./preview-file.ts"

/**
 * Returns the "file:" URL of an HTML file. Returns undefined for other files, and for those that aren't on this
 * machine.
 */
export function toPreviewFileUrl(target: OpenTarget, fileName: string): string | undefined {
  if (!isHtmlExtension(fileExtensionOf(fileName))) return undefined
  return target.kind === "attachment"
    ? localFileUrl(target.ref.uri)
    : pathToFileUrl(workspacePathOnDisk(target.ref))
}

export function htmlPreviewUrl(file: PreviewFile): string | undefined {
  if (!isHtmlExtension(file.ext)) return undefined
  return file.attachmentFileRef ? localFileUrl(file.attachmentFileRef.uri) : fileUrlOf(file)
}

/**
 * Returns the "file:" URL of any file. Returns undefined for one that the user has attached: it is a copy, without the
 * files beside the original.
 */
export function fileUrlOf(file: PreviewFile): string | undefined {
  const { attachmentFileRef: attached } = file
  if (attached) return attached.stagingId ? undefined : localFileUrl(attached.uri)
  return pathToFileUrl(pathOnDisk(file)!)
}

/**
 * Returns the URL to which a file refers by "chart.png", for example. "~/chart.png" is in the user's home, as in chats.
 * Returns undefined if the URL is relative, and that of the file unknown.
 */
export const resolveUrl = (url: string, fileUrl: string | undefined): string | undefined =>
  URL.parse(url.replace(/^(?=~\/)/, "/"), fileUrl)?.href

function localFileUrl(uri: string): string | undefined {
  // A URL parser would take a drive letter for the protocol.
  if (/^(?:~?[\\/]|[a-z]:[\\/])/i.test(uri)) return pathToFileUrl(uri)
  if (!URL.canParse(uri)) return undefined
  const url = new URL(uri)
  if (url.protocol !== "file:") return undefined
  if (!url.host) return url.href
  if (url.host.toLowerCase() !== "localhost") return undefined
  try {
    return pathToFileUrl(decodeURIComponent(url.pathname))
  } catch {
    return undefined
  }
}

export function pathToFileUrl(path: string): string {
  const parts = path
    .replaceAll("\\", "/")
    .replace(/^(?!\/)/, "/")
    .split("/")
  const encoded = parts.map((part, index) =>
    index === 1 && /^[a-z]:$/i.test(part) ? part : encodeURIComponent(part),
  )
  return `file://${encoded.join("/")}`
}
