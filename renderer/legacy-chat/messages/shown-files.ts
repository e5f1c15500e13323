/** Decides which of a message's files the user sees. */

import { newFile } from "../../chat-state/files/attached-files.ts"
import { findMessageFileReferences } from "../../chat-state/files/path-scanners.ts"
import type { AttachedFile } from "../../chat-state/types.ts"
import {
  fileBaseName,
  fileExtensionOf,
  folderMimeType,
  isHtmlExtension,
  mimeTypeOfExtension,
} from "../../files/file-types.ts"

/** Returns the attached files, and those that only the text names. */
export function filesOf(attached: readonly AttachedFile[], text: string): AttachedFile[] {
  const known = new Set(attached.map(({ filePath }) => filePath))
  const named = findMessageFileReferences(text)
    .filter(({ filePath }) => !known.has(filePath))
    .map(
      ({ filePath, mimeType }): AttachedFile => ({
        ...newFile(fileBaseName(filePath), mimeType),
        filePath,
        source: "message-ref",
      }),
    )
  return [...attached, ...named]
}

const isFound = ({ source }: AttachedFile) => source === "message-ref" || source === "tool-result"

/** Whether to check that the file exists, since a text can name a missing one. */
export const mustExist = (file: AttachedFile): file is AttachedFile & { filePath: string } =>
  Boolean(file.filePath) && isFound(file) && !file.fileSize && !file.preview

const tablesAndPdf = [".pdf", ".xls", ".xlsx"].map(mimeTypeOfExtension)
const skillFile =
  /\.brantlix[\\/]skills[\\/][^\\/]+[\\/](?:.*[\\/])?[^\\/]+\.[^\\/]+$|(?:^|[\\/])skills[\\/][^\\/]+[\\/]SKILL\.md$/i

/** Whether a file deserves a card beside a text. The others were only used on the way. */
export function isUserVisible(file: AttachedFile): boolean {
  const { userVisible, mimeType, fileName, filePath = "", source } = file
  if (userVisible || !isFound(file)) return true
  return (
    /^(?:image|video|audio)\//.test(mimeType) ||
    mimeType === folderMimeType ||
    skillFile.test(filePath) ||
    tablesAndPdf.some(type => type === mimeType) ||
    /\.(?:pdf|xlsx?)$/i.test(fileName) ||
    (source === "message-ref" && isWrittenDocument(file))
  )
}

const isWrittenDocument = (file: AttachedFile) =>
  isHtmlFile(file) || file.mimeType === "text/markdown" || /\.(?:md|markdown)$/i.test(file.fileName)

export const isHtmlFile = ({ mimeType, fileName }: Pick<AttachedFile, "mimeType" | "fileName">): boolean =>
  mimeType.toLowerCase() === "text/html" || isHtmlExtension(fileExtensionOf(fileName))
