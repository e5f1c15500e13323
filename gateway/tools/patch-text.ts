import { explainMismatch } from "./near-match.ts"
import type { PatchChunk } from "./patch-grammar.ts"
import { fitBelow, placesOf, plainLine } from "./patch-places.ts"
import { withMarkOf } from "./replaced-text.ts"
import { lineEnding } from "./text-file.ts"

/** Applies the chunks in order, each below the one before. Throws if it isn't clear where one belongs. */
export function patchText(text: string, chunks: PatchChunk[], name: string): string {
  const ending = lineEnding(text)
  const lines = text.split("\n")
  let from = 0
  for (const [index, chunk] of chunks.entries()) {
    const places = placesOf(lines, chunk, from)
    const [place, other] = places
    if (!place) throw new Error(whyNowhere(lines, chunk, name, from))
    const { oldLines, newLines, start } = place
    const isChange = oldLines.join("\n") !== newLines.join("\n")
    if (isChange && other && fitBelow(lines, chunks.slice(index + 1), other.start + oldLines.length)) {
      const found = places.slice(0, 10).map(({ start }) => start + 1)
      throw new Error(
        `${name} has several places for this change, at the lines ${found.join(", ")}. ` +
          `Take more lines around it, or put a whole line from above it behind @@:\n${chunk.oldLines.join("\n")}`,
      )
    }
    // New lines follow a last line without an ending, so that one gets it now.
    if (start === lines.length && ending === "\r\n" && start > 0) lines[start - 1] += "\r"
    lines.splice(start, oldLines.length, ...newLines.map(line => (ending === "\r\n" ? `${line}\r` : line)))
    // The last line has no ending, and so no "\r" either.
    lines.push(plainLine(lines.pop() ?? ""))
    from = start + newLines.length
  }
  return withMarkOf(text, lines.join("\n"))
}

function whyNowhere(lines: string[], { after, oldLines }: PatchChunk, name: string, from: number): string {
  if (after !== undefined && !lines.some(line => line.trim() === after.trim()))
    return `${name} has no line "${after}". Behind @@ stands a whole line from above the change, or nothing.`
  const where = after !== undefined ? ` below "${after}"` : from ? ` below line ${from}` : ""
  const passage = oldLines.join("\n")
  const advice = explainMismatch(lines.slice(from).join("\n"), passage)
  return `${name} does not contain these lines${where}:\n${passage}${advice ? `\n${advice}` : ""}`
}
