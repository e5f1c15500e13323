import { withoutByteOrderMark } from "./decode-text.ts"
import type { PatchChunk } from "./patch-grammar.ts"

/** A place where a change fits, with the lines that are replaced there. */
type Place = Pick<PatchChunk, "oldLines" | "newLines"> & { start: number }

export const plainLine = (line: string) => line.replace(/\r$/, "")

/** Returns all places where a change fits, from line `from` on, which is the end of the previous change. */
export function placesOf(lines: string[], chunk: PatchChunk, from: number): Place[] {
  const { oldLines, newLines } = chunk
  const starts = startsOf(lines, chunk, from)
  if (starts.length) return starts.map(start => ({ oldLines, newLines, start }))
  // An empty line before the next header probably only separates the two, and is no part of the file. Tries without it.
  if (oldLines.at(-1) !== "" || newLines.at(-1) !== "" || oldLines.length === 1) return []
  return placesOf(lines, { ...chunk, oldLines: oldLines.slice(0, -1), newLines: newLines.slice(0, -1) }, from)
}

/** Whether these changes fit below a line, each below the one before. */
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
    return line === text || (index === 0 && withoutByteOrderMark(line) === text)
  }
  const fits = (start: number) =>
    start >= from && oldLines.every((text, index) => isLine(text, start + index))
  if (atEnd) return [end - oldLines.length, lines.length - oldLines.length].filter(fits).slice(0, 1)
  const all = lines.keys().filter(fits).toArray()
  if (after === undefined) return all
  return [...new Set(begins.flatMap(begin => all.find(start => start >= begin) ?? []))]
}

/**
 * Returns the index behind each line with this text, below the previous change. If there is one only above that,
 * returns `from`: both changes can belong below it.
 */
function linesBelow(lines: string[], text: string, from: number): number[] {
  const all = lines.flatMap((line, index) => (line.trim() === text.trim() ? index + 1 : []))
  const below = all.filter(start => start > from)
  return below.length ? below : all.length ? [from] : []
}
