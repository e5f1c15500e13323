import type { PatchChunk } from "./patch-grammar.ts"
import { lineEnding } from "./text-file.ts"

/** Applies the chunks in order, each below the one before. Throws when a passage is not there. */
export function patchText(text: string, chunks: PatchChunk[], name: string): string {
  const ending = lineEnding(text)
  const lines = text.split("\n")
  const plain = (line: string) => line.replace(/\r$/, "")
  let from = 0
  for (const chunk of chunks) {
    if (chunk.after !== undefined) {
      const wanted = chunk.after.trim()
      const found = lines.findIndex((line, index) => index >= from && line.trim() === wanted)
      if (found < 0)
        throw new Error(
          `${name} has no line "${chunk.after}". Behind @@ stands a whole line from above the change, or nothing.`,
        )
      from = found + 1
    }
    const { oldLines, newLines, start } = place(chunk)
    // Behind a last line without an ending: it needs one now.
    if (start === lines.length && ending === "\r\n" && start > 0) lines[start - 1] += "\r"
    lines.splice(start, oldLines.length, ...newLines.map(line => (ending === "\r\n" ? `${line}\r` : line)))
    // The last line of a text has no ending of its own.
    lines.push(plain(lines.pop() ?? ""))
    from = start + newLines.length
  }
  return lines.join("\n")

  function place({ oldLines, newLines, after, atEnd }: PatchChunk) {
    if (!oldLines.length) {
      const end = lines.at(-1) === "" ? lines.length - 1 : lines.length
      return { oldLines, newLines, start: after !== undefined && !atEnd ? from : end }
    }
    const start = find(oldLines, atEnd)
    if (start >= 0) return { oldLines, newLines, start }
    // An empty line before the next header was most likely meant to divide the two, not as a part of the file.
    if (oldLines.at(-1) === "" && newLines.at(-1) === "" && oldLines.length > 1) {
      const shorter = find(oldLines.slice(0, -1), atEnd)
      if (shorter >= 0)
        return { oldLines: oldLines.slice(0, -1), newLines: newLines.slice(0, -1), start: shorter }
    }
    throw new Error(
      `${name} does not contain these lines${from ? ` below line ${from}` : ""}:\n${oldLines.join("\n")}`,
    )
  }

  function find(wanted: string[], atEnd: boolean): number {
    const matches = (start: number) => wanted.every((line, index) => plain(lines[start + index]!) === line)
    const last = lines.length - wanted.length
    if (atEnd) {
      const starts = lines.at(-1) === "" ? [last - 1, last] : [last]
      return starts.find(start => start >= from && matches(start)) ?? -1
    }
    for (let start = from; start <= last; start++) if (matches(start)) return start
    return -1
  }
}
