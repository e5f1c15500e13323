import { cutMiddle } from "../tools/cut-middle.ts"
import { tokensIn } from "./window.ts"

/** One result takes at most a quarter of what the model can take, or a small one has no room left for the work. */
export function shortenResult(text: string, window: number): string {
  const part = window / 4 / tokensIn(text)
  if (!text || part >= 1) return text.toWellFormed()
  // Where the tool has left something out already, it says how to come by it.
  const [, note] = /\n(\[… .* …\])\n/.exec(text) ?? []
  const short = cutMiddle(text, Math.floor(text.length * part))
  return note ? `${short}\n${note}` : short
}
