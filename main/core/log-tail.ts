import { open } from "node:fs/promises"

const chunkBytes = 64 * 1024
const lineFeed = 0x0a

/**
 * Returns the text after the `count`th line feed from the end. One that ends the file counts, too: with a count of 2,
 * the result is the last line.
 */
export function readLastPieces(path: string, count: number): Promise<string> {
  return readTail(path, () => count)
}

/** Returns the last `count` lines. A line feed that ends the file is included, and doesn't start another line. */
export function readTextTail(path: string, count: number): Promise<string> {
  return readTail(path, endsWithLineFeed => (endsWithLineFeed ? count + 1 : count))
}

/** Reads backwards, and only as much as needed: a log can be larger than the longest possible string. */
async function readTail(path: string, piecesWanted: (endsWithLineFeed: boolean) => number): Promise<string> {
  await using file = await open(path)
  let position = (await file.stat()).size
  const chunks: Buffer[] = []
  let pieces: number | undefined
  while (position > 0) {
    const length = Math.min(chunkBytes, position)
    position -= length
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(length), 0, length, position)
    const chunk = buffer.subarray(0, bytesRead)
    pieces ??= piecesWanted(chunk.at(-1) === lineFeed)

    let at = chunk.length
    while (at > 0) {
      at = chunk.lastIndexOf(lineFeed, at - 1)
      if (at < 0) break
      pieces--
      if (pieces === 0) return decode(chunk.subarray(at + 1), chunks)
    }
    chunks.push(chunk)
  }
  return decode(Buffer.alloc(0), chunks)
}

/** Decodes all bytes together, since a character can span two chunks. */
function decode(first: Buffer, laterChunks: Buffer[]): string {
  return Buffer.concat([first, ...laterChunks.toReversed()]).toString("utf8")
}
