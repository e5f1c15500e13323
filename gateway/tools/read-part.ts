import { setImmediate as giveWay } from "node:timers/promises"
import { conversionAdvice, decodeText } from "./decode-text.ts"
import { encodingOf, readChunks } from "./large-text.ts"
import { maxShownBytes } from "./text-file.ts"

/** Reads some lines of a text that is too large to be read whole. Returns undefined for a binary file. */
export async function readPart(path: string, offset: number, limit = Infinity) {
  const encoding = encodingOf(path)
  if (encoding === "UTF-16") throw new Error(`${path} is too large. ${conversionAdvice(encoding)}`)
  return encoding && decodeText(await linesOf(path, offset, limit))
}

async function linesOf(path: string, offset: number, limit: number): Promise<Buffer> {
  let part = ""
  let line = 1
  for (const piece of readChunks(path)) {
    // Latin-1 has one character for each byte, so none is lost.
    const lines = piece.toString("latin1").split("\n")
    const start = offset - line
    part += lines.slice(Math.max(start, 0), start + limit).join("\n")
    if (part.length > maxShownBytes)
      throw new Error(
        `${path} is too large to be read at once: search it, or read a part with offset and limit`,
      )
    // The text behind the last line ending continues in the next chunk.
    line += lines.length - 1
    if (line >= offset + limit) break
    await giveWay()
  }
  if (line < offset) throw new Error(`${path} has only ${line} lines`)
  return Buffer.from(part, "latin1")
}
