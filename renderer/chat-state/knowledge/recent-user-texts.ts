import { stripInternalBlocks } from "../message-text/internal-blocks.ts"
import { messageContentText } from "../message-text/message-content.ts"
import { normalizeRole } from "../message-text/visibility.ts"
import type { ChatMessage } from "../types.ts"

/** Returns the user's last three prompts, without the notes that were added to them. */
export const recentUserTexts = (history: readonly ChatMessage[]): string[] =>
  history
    .filter(({ role }) => normalizeRole(role) === "user")
    .slice(-3)
    .map(({ content }) => stripInternalBlocks(messageContentText(content)))
    .filter(Boolean)
