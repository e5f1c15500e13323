import { outsideCode } from "./math-delimiters.ts"

/**
 * Chinese and Japanese have no blank behind an address. Markdown would take all up to the next one for a part of it, with
 * the marks of bold words.
 */
export function endAddresses(text: string): string {
  if (!text.includes("://")) return text
  return outsideCode(text, piece =>
    piece.replace(
      /(?<!\]\(|[<[\w])https?:\/\/[!-~]*?[\w/](?=[*_)]{0,3}[\u3000-\u303f\uff00-\uffef])/g,
      "<$&>",
    ),
  )
}
