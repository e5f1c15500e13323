import { isToolResultRole } from "../../../chat-state/message-text/visibility.ts"
import { asList, asRecord } from "../../timeline/typed-fields.ts"

/**
 * Returns the trimmed text. Returns undefined for blank text and other types, since the gateway's data is validated
 * field by field.
 */
export const trimmedText = (value: unknown): string | undefined =>
  (typeof value === "string" && value.trim()) || undefined

export const trimmedTexts = (value: unknown): string[] => asList(value).flatMap(one => trimmedText(one) ?? [])

/** Returns the text of a message's content, or of a single block. */
export function textOfBlocks(content: unknown): string {
  if (typeof content === "string") return content
  const blocks = Array.isArray(content) ? content : [content]
  return blocks
    .map(asRecord)
    .flatMap(block => (block?.type === "text" && typeof block.text === "string" ? block.text || [] : []))
    .join("\n")
}

export const roleOf = ({ role }: Record<string, unknown>) => trimmedText(role)?.toLowerCase()

export const isToolResult = ({ role }: Record<string, unknown>) => isToolResultRole(role)
