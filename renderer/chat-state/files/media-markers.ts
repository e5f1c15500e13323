import type { MediaRef } from "./path-scanners.ts"

/** What stands in the user's message for each file that was sent along. */
export const extractMediaAttachedMarkers = (text: string): MediaRef[] =>
  Array.from(
    text.matchAll(/\[media attached:\s*([^\s(]+)\s*\(([^)]+)\)\s*\|[^\]]*\]/g),
    ([, filePath = "", mimeType = ""]) => ({ filePath, mimeType }),
  )
