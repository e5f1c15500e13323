import { basename } from "node:path"
import { type Message, type PromptBlock, textIn } from "../protocol/messages.ts"
import type { SessionEntry } from "./index-file.ts"
import type { TranscriptRecord } from "./transcript.ts"

const oneLine = (text: string) => text.replace(/\s+/g, " ").trim().slice(0, 120)

/** Returns the text of a message, without the line with the working directory that precedes a user's text. */
export function messageText(message: Message): string {
  const text = textIn(message.content)
  return message.role === "user" ? withoutFolderLine(text) : text
}

export const withoutFolderLine = (text: string) =>
  text.replace(/^\[Working directory: .*\](?:\r?\n){0,2}/, "")

/** Returns the user's text for the list of chats, or the names of the files if there is none. */
function promptSummary(prompt: PromptBlock[]): string {
  // Descriptions of files are written by the application.
  const words = prompt.flatMap(block => (ownData(block).described ? [] : (block.text ?? []))).join("\n")
  if (words.trim()) return words
  return sentFiles(prompt)
    .flatMap(({ fileName, uri }) => fileName || (uri && basename(uri)) || [])
    .join(", ")
}

type FileData = { uri?: string; mimeType?: string; fileName?: string }

/** Returns the application's own data of a block. */
const ownData = ({ _meta }: PromptBlock) => (_meta?.tarvo ?? {}) as FileData & { described?: FileData[] }

/** Returns the files of a prompt, including those that the model only gets as a description. */
export const sentFiles = (prompt: PromptBlock[]): FileData[] =>
  prompt.flatMap(block => {
    const { fileName = block.name, described } = ownData(block)
    const { uri, mimeType } = block
    return described ?? (uri ? [{ uri, mimeType, fileName }] : [])
  })

/**
 * The fields of an index entry that can be rebuilt from the transcript. Not the summary that a long chat's model gets.
 */
export type Summary = Pick<SessionEntry, "updatedAt" | "derivedTitle" | "lastMessagePreview">

/** Returns the fields that a new message changes. */
export function summaryFields(before: Partial<Summary>, message: Message, prompt?: PromptBlock[]): Summary {
  const text =
    message.role === "toolResult" || message.provenance
      ? ""
      : oneLine(prompt ? promptSummary(prompt) : messageText(message))
  // Telegram sends "/start" when the user opens a bot.
  const isTitle = text && text !== "/start" && message.role === "user"
  return {
    updatedAt: Date.now(),
    ...(text && { lastMessagePreview: text }),
    ...(isTitle && !before.derivedTitle && { derivedTitle: text }),
  }
}

/** Summarises a whole transcript. `before` is the summary that its entry already has. */
export function summaryOf(records: readonly TranscriptRecord[], before: Partial<Summary> = {}): Summary {
  const { updatedAt = 0, derivedTitle } = before
  const summary: Summary = { updatedAt, ...(derivedTitle && { derivedTitle }) }
  for (const record of records) {
    // Earlier versions also wrote records of other forms.
    if (record.type !== "message" || !Array.isArray(record.message?.content)) continue
    const { message, prompt } = record
    const latest = Math.max(summary.updatedAt, Number(message.timestamp) || 0)
    Object.assign(summary, summaryFields(summary, message, prompt), { updatedAt: latest })
  }
  return summary
}
