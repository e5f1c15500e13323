import { outsideCode } from "./math-delimiters.ts"

/** The beginning of a line such as "[1]: …", also of one whose colon is still to come. */
const named = /^( {0,3}(?:[>*+-] *)*(?:\d+[.)] +)?)\[(?=([^\]^\n]+)\](?::(.*)|(?![\s\S])))/gm

const address = /^\s*\S*[/#.][a-z]/i

/**
 * Markdown hides "[1]: https://…" and "[Brandt]: No." as names of addresses. In an answer they are a source, and what
 * somebody said, unless its words use such a name: "[the manual][help]".
 */
export function showSources(text: string): string {
  const lines = new Map(
    Array.from(text.matchAll(named), ([, , name = "", value = ""]) => [name.toLowerCase(), value]),
  )
  if (lines.size === 0) return text
  const words = text.replace(named, "").toLowerCase()
  for (const [name, value] of lines)
    if (/\D/.test(name) && address.test(value) && words.includes(`[${name}]`)) return text
  return outsideCode(text, piece =>
    piece
      .replace(named, "$1&#91;")
      .replace(/(?<!!)\[([^[\]]+)\]\[(\d+)\]/g, (link, of: string, number: string) =>
        lines.has(number) ? `${of} &#91;${number}]` : link,
      ),
  )
}
