import type { Message } from "../protocol/messages.ts"
import type { SessionEntry } from "./index-file.ts"

const oneLine = (text: string) => text.replace(/\s+/g, " ").trim().slice(0, 120)

/** The texts of a message, without the working-directory line that stands before a user's words. */
export function messageText(message: Message): string {
  const text = message.content.flatMap(block => (block.type === "text" ? [block.text] : [])).join("\n")
  return message.role === "user" ? withoutFolderLine(text) : text
}

export const withoutFolderLine = (text: string) =>
  text.replace(/^\[Working directory: .*\](?:\r?\n){0,2}/, "")

/** The index fields that a new message changes. */
export function summaryFields(entry: SessionEntry, message: Message): Partial<SessionEntry> {
  const text = message.role === "toolResult" ? "" : oneLine(messageText(message))
  return {
    updatedAt: Date.now(),
    ...(text && { lastMessagePreview: text }),
    ...(text && message.role === "user" && !entry.derivedTitle && { derivedTitle: text }),
  }
}
