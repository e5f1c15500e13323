import { basename } from "node:path"
import type { Message, PromptBlock } from "../protocol/messages.ts"
import type { SessionEntry } from "./index-file.ts"
import type { TranscriptRecord } from "./transcript.ts"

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

/** The index fields that repeat the transcript. */
export type Summary = Pick<SessionEntry, "updatedAt" | "derivedTitle" | "lastMessagePreview">

/** Those that a new message changes. */
export function summaryFields(before: Partial<Summary>, message: Message, prompt?: PromptBlock[]): Summary {
  const text =
    message.role === "toolResult" || message.provenance
      ? ""
      : oneLine(prompt ? promptSummary(prompt) : messageText(message))
  // Telegram's button that opens a bot sends "/start".
  const isTitle = text && text !== "/start" && message.role === "user"
  return {
    updatedAt: Date.now(),
    ...(text && { lastMessagePreview: text }),
    ...(isTitle && !before.derivedTitle && { derivedTitle: text }),
  }
}

/** Those of a whole transcript, for an entry that may have some already. */
export function summaryOf(records: readonly TranscriptRecord[], before: Partial<Summary> = {}): Summary {
  const { updatedAt = 0, derivedTitle } = before
  const summary: Summary = { updatedAt, ...(derivedTitle && { derivedTitle }) }
  for (const record of records) {
    // Earlier programs wrote other ones, too.
    if (record.type !== "message" || !Array.isArray(record.message?.content)) continue
    const { message, prompt } = record
    const latest = Math.max(summary.updatedAt, Number(message.timestamp) || 0)
    Object.assign(summary, summaryFields(summary, message, prompt), { updatedAt: latest })
  }
  return summary
}
