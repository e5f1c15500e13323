import { basename } from "node:path"
import type { Message, PromptBlock } from "../protocol/messages.ts"
import type { SessionEntry } from "./index-file.ts"

const oneLine = (text: string) => text.replace(/\s+/g, " ").trim().slice(0, 120)

/** The texts of a message, without the working-directory line that stands before a user's words. */
export function messageText(message: Message): string {
  const text = message.content.flatMap(block => (block.type === "text" ? [block.text] : [])).join("\n")
  return message.role === "user" ? withoutFolderLine(text) : text
}

export const withoutFolderLine = (text: string) =>
  text.replace(/^\[Working directory: .*\](?:\r?\n){0,2}/, "")

/** What the user wrote, or the names of the files that came without a word. */
function promptSummary(prompt: PromptBlock[]): string {
  // Words that describe a file are the application's.
  const words = prompt.flatMap(block => (ownData(block).described ? [] : (block.text ?? []))).join("\n")
  if (words.trim()) return words
  return sentFiles(prompt)
    .flatMap(({ fileName, uri }) => fileName || (uri && basename(uri)) || [])
    .join(", ")
}

type FileData = { uri?: string; mimeType?: string; fileName?: string }

/** What the application wrote beside a block. */
const ownData = ({ _meta }: PromptBlock) => (_meta?.tarvo ?? {}) as FileData & { described?: FileData[] }

/** The files of a prompt, those included that are described to the model in words. */
export const sentFiles = (prompt: PromptBlock[]): FileData[] =>
  prompt.flatMap(block => {
    const { fileName = block.name, described } = ownData(block)
    const { uri, mimeType } = block
    return described ?? (uri ? [{ uri, mimeType, fileName }] : [])
  })

/** The index fields that a new message changes. */
export function summaryFields(
  entry: SessionEntry,
  message: Message,
  prompt?: PromptBlock[],
): Partial<SessionEntry> & { updatedAt: number } {
  const text =
    message.role === "toolResult" || message.provenance
      ? ""
      : oneLine(prompt ? promptSummary(prompt) : messageText(message))
  return {
    updatedAt: Date.now(),
    ...(text && { lastMessagePreview: text }),
    ...(text && message.role === "user" && !entry.derivedTitle && { derivedTitle: text }),
  }
}
