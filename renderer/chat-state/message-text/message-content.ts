/** Messages come from outside in many formats. A field with an unexpected type counts as missing. */

import type { ContentBlock } from "../types.ts"
import { collapseTextSnapshots } from "./text-snapshots.ts"

export type MessageFields = Record<string, unknown>

export const messageFields = (message: unknown): MessageFields =>
  typeof message === "object" && message !== null ? (message as MessageFields) : {}

/** Returns the value if it is a text with any characters, even if these are blank. */
export const nonEmptyText = (value: unknown): string | undefined =>
  typeof value === "string" && value ? value : undefined

/** Returns the value, untrimmed, if it is a text that isn't blank. */
export const nonBlankText = (value: unknown): string | undefined =>
  typeof value === "string" && value.trim() !== "" ? value : undefined

export const contentBlocks = (content: unknown): ContentBlock[] =>
  Array.isArray(content) ? content.filter(block => typeof block === "object" && block !== null) : []

/** Returns the texts of all blocks of a type, except blank ones. */
export function blockTexts(content: unknown, type: "text" | "thinking"): string[] {
  return contentBlocks(content)
    .filter(block => block.type === type)
    .map(block => block[type])
    .filter(text => typeof text === "string" && text.trim() !== "") as string[]
}

/** Returns the text of a message's content, as it is stored. `extractMessageText` returns what the user sees. */
export const contentBlocksText = (content: unknown): string =>
  typeof content === "string" ? content : collapseTextSnapshots(blockTexts(content, "text")).join("\n")

export const messageContentText = (content: unknown): string => contentBlocksText(content).trim()

/** Like `contentBlocksText`, but also finds the text of a message that has a field `text` instead of its content. */
export function messageRawText(message: unknown): string {
  const { content, text } = messageFields(message)
  const raw = contentBlocksText(content)
  return raw.trim() || typeof text !== "string" ? raw : text
}

export function extractThinkingText(message: unknown): string | null {
  const thoughts = blockTexts(messageFields(message).content, "thinking").map(text => text.trim())
  return collapseTextSnapshots(thoughts).join("\n\n").trim() || null
}
