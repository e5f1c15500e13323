import { withoutByteOrderMark } from "./decode-text.ts"

/** Characters. A model doesn't copy a longer text exactly. */
const maxShownLength = 10_000

/**
 * Returns a text as a model sees it: characters that look alike are the same, any whitespace is one space, and
 * invisible characters are missing.
 */
const foldLookalikes = (text: string) =>
  text
    .normalize("NFC")
    .replace(/\r(?=\n)|\p{Cf}/gu, "")
    .replace(/[^\S\n]+/g, " ")
    .replace(/^ | $/gm, "")
    .replace(/[‘’‚‛´`]/g, "'")
    .replace(/[“”„‟«»]/g, '"')
    .replace(/[‐‑‒–—−]/g, "-")

/**
 * Returns advice if the text contains the passage, but with other indentation, non-breaking spaces and the like.
 * Reading the file again wouldn't show a model the difference. As JSON, it can copy the lines.
 */
export function explainMismatch(text: string, passage: string): string | undefined {
  const [all, seen] = [foldLookalikes(text), foldLookalikes(passage).trim()]
  const place = all.indexOf(seen)
  const plain = withoutByteOrderMark(text).replaceAll("\r\n", "\n")
  if (!seen || place < 0 || `\n${plain}\n`.includes(`\n${passage}\n`)) return undefined
  const other = "with other white space or with signs that only look alike"
  if (all.includes(seen, place + 1))
    return `It stands there several times, ${other}. Take more lines around the change.`
  const first = all.slice(0, place).split("\n").length - 1
  const lines = plain
    .split("\n")
    .slice(first, first + seen.split("\n").length)
    .join("\n")
  if (lines.length > maxShownLength) return undefined
  const json = JSON.stringify(lines).replace(/[^\S ]|\p{Cf}|[\u0300-\u036f\u3099\u309a]/gu, escapeOf)
  return `It stands there ${other}. Its whole lines to the letter, as JSON: ${json}`
}

const escapeOf = (sign: string) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`
