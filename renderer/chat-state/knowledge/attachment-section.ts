import type { StagedAttachment } from "../../../common/file-refs.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { isSpreadsheetAttachment, spreadsheetToMarkdown } from "./spreadsheet/convert.ts"

/**
 * Returns an attached file as a section of a note. If the file can't be converted, the section has the reason instead.
 */
export async function attachmentNoteSection(file: StagedAttachment): Promise<string> {
  const head = [
    `## ${file.fileName}`,
    "",
    `- Size: ${file.fileSize} bytes`,
    `- Type: ${file.mimeType || "unknown"}`,
  ]
  return [...head, "", await convertedText(file)].join("\n")
}

async function convertedText(file: StagedAttachment): Promise<string> {
  try {
    if (isSpreadsheetAttachment(file)) return await spreadsheetToMarkdown(file)
    const response = await hostApi.files.readText(file.stagedPath)
    if (response.ok) return response.content.trim()
    return `> File was saved as a knowledge-base reference, but text conversion was not available (${response.error || "unsupported"}).`
  } catch (error) {
    return `> File conversion failed: ${errorMessage(error)}`
  }
}
