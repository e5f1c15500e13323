import { normalizedText } from "./text-snapshots.ts"

/** Removes the texts of the steps from the start of a reply, which may repeat them. */
export function stripLeadingStepTexts(reply: string, steps: readonly string[]): string {
  let rest = reply
  for (const step of steps) {
    const words = normalizedText(step).split(/\s+/).filter(Boolean)
    if (!words.length) continue
    const after = textAfter(words, rest)
    if (after === undefined) break
    rest = after
  }
  return rest.trimStart() === "" || rest === reply ? reply : rest.trimStart()
}

/**
 * Returns the text after these words, with any whitespace between them, or undefined if the text starts differently. A
 * regular expression of all the words would be compiled for each text, to megabytes of code.
 */
function textAfter(words: readonly string[], text: string): string | undefined {
  let rest = ` ${text}`
  for (const word of words) {
    const next = rest.trimStart()
    if (next.length === rest.length || !next.startsWith(word)) return undefined
    rest = next.slice(word.length)
  }
  return rest.trimStart()
}
