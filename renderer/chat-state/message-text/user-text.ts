/** Removes the metadata that is added to messages from a messenger, and to those with files. */

import { resourceLinks } from "../../../common/user-turn-text.ts"
import { attachmentsOnlyText, mediaDescription } from "../files/media-markers.ts"
import { unwrapImageDescription } from "./image-description.ts"
import { stripInternalBlocks } from "./internal-blocks.ts"

const fenced = "\\s*```[a-z]*\\n[\\s\\S]*?```\\s*"
const braced = "\\s*\\{[\\s\\S]*?\\}\\s*"
const restOfLine = "[^\\n]*\\s*"
const atStart = (pattern: string) => new RegExp(`^${pattern}`, "i")

export const fileMarkers = [
  attachmentsOnlyText,
  mediaDescription,
  /(?<!\s)\s*\[media attached:[^\]]*\]/g,
  resourceLinks,
  /(?<!\s)\s*\[message_id:\s*[^\]]+\]/g,
]

export const senderHeaders = ["Sender\\s*\\([^)]*\\)\\s*:", "Sender\\s*:"].flatMap(header =>
  [fenced, braced, restOfLine].map(value => atStart(header + value)),
)

export const conversationHeaders = [
  ...[fenced, braced].map(value => atStart(`Conversation info\\s*\\([^)]*\\):${value}`)),
  /^\[(?:mon|tue|wed|thu|fri|sat|sun)\s+\d{4}-\d{2}-\d{2}\s+\d{2}:\d{2}\s[^\]]*\]\s*/i,
]

/** Removes each pattern from what the earlier ones have left, so their order matters. */
export const withoutPatterns = (text: string, patterns: readonly RegExp[]): string =>
  patterns.reduce((rest, pattern) => rest.replace(pattern, ""), text)

export function cleanUserMessageText(text: string): string {
  const own = withoutPatterns(text, [...fileMarkers, ...senderHeaders, ...conversationHeaders]).trim()
  return stripInternalBlocks(unwrapImageDescription(own))
}
