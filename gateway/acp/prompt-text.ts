import type { PromptBlock } from "../protocol/messages.ts"

/**
 * Returns a prompt's text as the transcript stores it. The application finds the turn in the transcript by this form
 * (`normalizeUserTurnText`).
 */
export function promptText(prompt: PromptBlock[], folder?: string): string {
  const texts = prompt.flatMap(block => (block.type === "text" ? [block.text ?? ""] : []))
  const links = prompt.flatMap(block => (block.type === "resource_link" ? [linkLine(block)] : []))
  const body = [...texts, ...links].join("\n")
  return folder === undefined ? body : `[Working directory: ${folder}]\n\n${body}`
}

function linkLine({ uri = "", title }: PromptBlock) {
  const name = title === undefined ? "" : ` (${escapeControls(title).replace(/[()[\]]/g, "\\$&")})`
  return `[Resource link${name}]${uri && ` ${escapeControls(uri)}`}`
}

const shortEscapes: Record<string, string> = {
  "\0": "\\0",
  "\r": "\\r",
  "\n": "\\n",
  "\t": "\\t",
  "\v": "\\v",
  "\f": "\\f",
  "\u2028": "\\u2028",
  "\u2029": "\\u2029",
}

const escapeControls = (text: string) =>
  text.replace(
    /[\p{Cc}\u2028\u2029]/gu,
    character => shortEscapes[character] ?? `\\x${character.charCodeAt(0).toString(16).padStart(2, "0")}`,
  )
