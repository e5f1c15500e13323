import type { AttachmentFileRef, WorkspaceFileRef } from "../../common/file-refs.ts"
import type { AcpAttachmentAccess, AcpAttachmentPart } from "../acp/timeline/types.ts"
import {
  contentKindOfExtension,
  fileBaseName,
  fileExtensionOf,
  fileTypeFields,
  isDrawable,
  isInlineDocumentExtension,
  isPdfExtension,
  isPowerPointExtension,
  isSpreadsheetExtension,
  isWordExtension,
  mimeTypeOfExtension,
} from "./file-types.ts"
import type { PreviewFile } from "./preview-file.ts"
import { maxBinaryBytes, maxOfficeBytes, maxTextBytes } from "./size-limits.ts"

type RichKind = "image" | "pdf" | "sheet" | "docx" | "pptx"

const limits: Record<RichKind | "text", number> = {
  text: maxTextBytes,
  image: maxBinaryBytes,
  pdf: maxBinaryBytes,
  sheet: maxBinaryBytes,
  docx: maxOfficeBytes,
  pptx: maxOfficeBytes,
}

const systemOnly = ".zip .tar .gz .tgz .bz2 .xz .rar .7z .doc .ppt".split(" ")
const textMimeTypes = ["javascript", "json", "toml", "xml", "yaml"].map(name => `application/${name}`)

interface FileType {
  ext: string
  mimeType: string
}

/** Decides whether an attachment opens in the panel or in another program. */
export function chooseAttachmentOpenMode({
  target,
  size,
  ...type
}: FileType & {
  size?: number
  target: Extract<AcpAttachmentAccess, { status: "available" }>["target"]
}): "preview" | "system" {
  const kind = target.kind === "remote" ? undefined : previewKind(type)
  return kind && size !== undefined && size >= 0 && size <= limits[kind] ? "preview" : "system"
}

function previewKind(type: FileType): RichKind | "text" | undefined {
  if (isSystemOnly(type.ext)) return undefined
  return richKind(type) ?? (isText(type) ? "text" : undefined)
}

function isSystemOnly(ext: string): boolean {
  const kind = contentKindOfExtension(ext)
  return kind === "video" || kind === "audio" || systemOnly.includes(ext.toLowerCase())
}

function richKind({ ext, mimeType }: FileType): RichKind | undefined {
  if (isSystemOnly(ext)) return undefined
  if (contentKindOfExtension(ext) === "snapshot") return "image"
  if (isPdfExtension(ext)) return "pdf"
  if (isSpreadsheetExtension(ext)) return "sheet"
  if (isWordExtension(ext)) return "docx"
  if (isPowerPointExtension(ext)) return "pptx"
  if (isTextExtension(ext)) return undefined
  const type = normalMimeType(mimeType)
  if (isDrawable(type)) return "image"
  if (type === "application/pdf") return "pdf"
  if (type.includes("spreadsheet") || type === "application/vnd.ms-excel") return "sheet"
  return undefined
}

const isTextExtension = (ext: string) =>
  contentKindOfExtension(ext) === "code" || isInlineDocumentExtension(ext)

function isText({ ext, mimeType }: FileType): boolean {
  const type = normalMimeType(mimeType)
  return isTextExtension(ext) || type.startsWith("text/") || textMimeTypes.includes(type)
}

const normalMimeType = (mimeType: string) => mimeType.toLowerCase().split(";")[0]!.trim()

/** Describes a file that is identified by its path on the disk. */
export function buildPreviewFile(path: string, name?: string, size?: number): PreviewFile {
  return {
    filePath: path,
    fileName: name || fileBaseName(path) || path,
    ...fileTypeFields(path),
    ...(size !== undefined && { size }),
  }
}

export function buildWorkspacePreviewFile(ref: WorkspaceFileRef): PreviewFile {
  const filePath = ref.relativePath.replaceAll("\\", "/").replace(/^\.\/+/, "")
  return { filePath, fileName: fileBaseName(filePath), ...fileTypeFields(filePath), workspaceFileRef: ref }
}

/** Describes an attachment. Throws unless its file is on this machine. */
export function attachmentPreviewTarget({
  reference,
  access,
}: Pick<AcpAttachmentPart, "reference" | "access">): PreviewFile {
  if (access.status !== "available" || access.target.kind !== "local") {
    throw new Error("Attachment is not available for preview")
  }
  const ext = fileExtensionOf(reference.name)
  const mimeType = access.mimeType || mimeTypeOfExtension(ext)
  const kind = richKind({ ext, mimeType })
  return {
    filePath: reference.name,
    fileName: reference.name,
    ext,
    mimeType,
    contentType: kind === "image" ? "snapshot" : kind ? "document" : contentKindOfExtension(ext),
    ...(access.size !== undefined && { size: access.size }),
    attachmentFileRef: access.target.ref,
  }
}

export type OpenTarget =
  { kind: "attachment"; ref: AttachmentFileRef } | { kind: "workspace"; ref: WorkspaceFileRef }
