import { withoutMark } from "./decode-text.ts"
import type { PatchChunk } from "./patch-grammar.ts"

/** Where a passage fits, with the lines that are replaced there. */
type Place = Pick<PatchChunk, "oldLines" | "newLines"> & { start: number }

export const plainLine = (line: string) => line.replace(/\r$/, "")

/** Everywhere below the passage before it where this one fits. */
export function placesOf(lines: string[], chunk: PatchChunk, from: number): Place[] {
  const { oldLines, newLines } = chunk
  const starts = startsOf(lines, chunk, from)
  if (starts.length) return starts.map(start => ({ oldLines, newLines, start }))
  // An empty line before the next header was most likely meant to divide the two, not as a part of the file.
  if (oldLines.at(-1) !== "" || newLines.at(-1) !== "" || oldLines.length === 1) return []
  return placesOf(lines, { ...chunk, oldLines: oldLines.slice(0, -1), newLines: newLines.slice(0, -1) }, from)
}

/** Whether passages can stand below this line, one after another. */
export function fitBelow(lines: string[], chunks: PatchChunk[], from: number): boolean {
  const [chunk, ...others] = chunks
  if (!chunk) return true
  const [place] = placesOf(lines, chunk, from)
  return place !== undefined && fitBelow(lines, others, place.start + place.oldLines.length)
}

function startsOf(lines: string[], { after, oldLines, atEnd }: PatchChunk, from: number): number[] {
  const end = lines.at(-1) === "" ? lines.length - 1 : lines.length
  const begins = after === undefined ? [from] : linesBelow(lines, after, from)
  if (!oldLines.length) return after === undefined || atEnd ? [end] : begins
  const isLine = (text: string, index: number) => {
    const line = plainLine(lines[index] ?? "\n")
    return line === text || (index === 0 && withoutMark(line) === text)
  }
  const fits = (start: number) =>
    start >= from && oldLines.every((text, index) => isLine(text, start + index))
  if (atEnd) return [end - oldLines.length, lines.length - oldLines.length].filter(fits).slice(0, 1)
  const all = lines.keys().filter(fits).toArray()
  if (after === undefined) return all
  return [...new Set(begins.flatMap(begin => all.find(start => start >= begin) ?? []))]
}

/** Behind each line that reads so. One above the passage before counts as well: both can stand below it. */
function linesBelow(lines: string[], text: string, from: number): number[] {
  const all = lines.flatMap((line, index) => (line.trim() === text.trim() ? index + 1 : []))
  const below = all.filter(start => start > from)
  return below.length ? below : all.length ? [from] : []
}
