import type { MediaRef } from "./path-scanners.ts"

/**
 * If a model can't take the attached media, the application appends a description of them and their paths to the user's
 * text. If there is no text, a standard request precedes the description.
 */
export const mediaDescription = /(?:^请根据附件内容回答。)?(?<!\s)\s*\[系统已使用 [\s\S]*$/g
const describedFiles = /\[系统已使用 [\s\S]*\n\[Current uploaded media files[^\]]*\]\n([\s\S]*)$/

/** The text that is sent if the user only attached files. */
export const attachmentsOnlyText =
  /^Process the attached file\(s\)\.(?=\s*\[(?:media attached:|系统已使用) )/i

/** Returns the attached files that a text names, in markers or below a description of them. */
export const extractMediaAttachedMarkers = (text: string): MediaRef[] => [
  ...Array.from(
    text.matchAll(/\[media attached:\s*([^\s(]+)\s*\(([^)]+)\)\s*\|[^\]]*\]/g),
    ([, filePath = "", mimeType = ""]) => ({ filePath, mimeType }),
  ),
  ...Array.from(
    (describedFiles.exec(text)?.[1] ?? "").matchAll(/^(.+) \(([^()]+)\): (.+)$/gm),
    ([, fileName, mimeType = "", filePath = ""]) => ({ filePath, mimeType, fileName }),
  ),
]
