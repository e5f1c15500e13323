import { truncateMiddle } from "../tools/truncate-middle.ts"
import { estimateTokens } from "./context-window.ts"

/** Limits a tool result to a quarter of the context window. Otherwise a small model has no space left for the work. */
export function shortenResult(text: string, window: number): string {
  const part = window / 4 / estimateTokens(text)
  if (!text || part >= 1) return text.toWellFormed()
  // If the tool itself left something out, keeps its note on how to get it.
  const [, note] = /\n(\[… .* …\])\n/.exec(text) ?? []
  const short = truncateMiddle(text, Math.floor(text.length * part))
  return note ? `${short}\n${note}` : short
}
