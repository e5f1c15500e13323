import { isAutomaticTitle } from "../../../common/chat-title.ts"
import { attachmentsOnlyText } from "../files/media-markers.ts"
import { typedPrompt } from "../message-text/typed-prompt.ts"
import {
  conversationHeaders,
  fileMarkers,
  senderHeaders,
  withoutPatterns,
} from "../message-text/user-text.ts"
import type { ChatSessionSummary } from "../types.ts"

const metadata = [/^```json\n[\s\S]*?```\s*/i, /^\{[\s\S]*?\}\s*/]
/** A truncated preview can end before the marker does. */
const openFileMark = /\[media attached:[\s\S]*$/

export function cleanTitleText(text: string): string {
  const patterns = [...senderHeaders, ...metadata, ...fileMarkers, ...conversationHeaders]
  const typed = typedPrompt(text).replace(attachmentsOnlyText, "(file attached)")
  return withoutPatterns(typed, patterns).replace(openFileMark, "").trim()
}

export function truncateTitle(text: string | null | undefined, maximum = 50): string {
  const title = cleanTitleText(text ?? "")
  if (title.length <= maximum) return title
  // Removes half of a character that consists of two code units, such as an emoji.
  return `${title.slice(0, maximum).replace(/[\uD800-\uDBFF]$/, "")}…`
}

/**
 * Returns the title in the gateway's list, or "" if that has none or only made one from the session's id. A title by
 * the user stays unchanged.
 */
export function listedTitle(session: ChatSessionSummary): string {
  const given = (title = "") => (isAutomaticTitle(session, title) ? "" : title.trim())
  return given(session.label) || truncateTitle(given(session.derivedTitle))
}
