import { asRecord, asText } from "./typed-fields.ts"

const named = new Map([
  ["\0", "\\0"],
  ["\r", "\\r"],
  ["\n", "\\n"],
  ["\t", "\\t"],
  ["\v", "\\v"],
  ["\f", "\\f"],
  ["\u2028", "\\u2028"],
  ["\u2029", "\\u2029"],
])

/** Escapes line breaks and the like in a path or title, as the gateway does to keep it on one line. */
export function escapeControlCharacters(text: string): string {
  return text.replace(
    /[\p{Cc}\u2028\u2029]/gu,
    character => named.get(character) ?? `\\x${character.charCodeAt(0).toString(16).padStart(2, "0")}`,
  )
}

/** Returns the line that the gateway's transcript has for an attached file. */
export function formatResourceLinkText(uri: string, title?: string): string {
  const label = title ? ` (${escapeControlCharacters(title).replace(/[()[\]]/g, "\\$&")})` : ""
  return `[Resource link${label}]${uri && ` ${escapeControlCharacters(uri)}`}`
}

/** Returns a prompt's text as the gateway's transcript has it, which identifies its turn there. */
export function promptTextBlocks(blocks: readonly unknown[]): string[] {
  return blocks.flatMap(value => {
    const block = asRecord(value)
    if (block?.type === "text") return asText(block.text) ?? []
    if (block?.type === "resource") return asText(asRecord(block.resource)?.text) || []
    if (block?.type !== "resource_link") return []
    return formatResourceLinkText(asText(block.uri) ?? "", asText(block.title))
  })
}
