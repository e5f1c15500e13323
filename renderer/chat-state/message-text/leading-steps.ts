import { normalizedText } from "./text-snapshots.ts"

/** A reply may begin with what its steps have already said. Only the new part is shown. */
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
 * What follows these words, whatever blanks are between them; nothing when the text begins otherwise. A pattern of all
 * the words would be compiled for each text, to megabytes of code.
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
