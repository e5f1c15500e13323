import type { MediaRef } from "./path-scanners.ts"

/**
 * For a model that can't see or hear, the application writes below the user's words what stands in the files, and
 * where they lie. Without words of the user's own it puts a task in their place.
 */
export const mediaDescription = /(?:^请根据附件内容回答。)?(?<!\s)\s*\[系统已使用 [\s\S]*$/g
const describedFiles = /\[系统已使用 [\s\S]*\n\[Current uploaded media files[^\]]*\]\n([\s\S]*)$/

/** What is sent where the user only attached something. */
export const wordlessTask = /^Process the attached file\(s\)\.(?=\s*\[(?:media attached:|系统已使用) )/i

/** What stands in the user's message for each file that was sent along. */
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
