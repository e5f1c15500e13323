import { open } from "node:fs/promises"

const chunkSize = 64 * 1024
const lineFeed = 0x0a

/** The text between the last `count` line feeds and the end, so the empty piece after a final one counts too. */
export function readLastPieces(path: string, count: number): Promise<string> {
  return readTail(path, () => count)
}

/** The last `count` lines. A line feed that ends the file stays and doesn't count as a line. */
export function readTextTail(path: string, count: number): Promise<string> {
  return readTail(path, endsWithLineFeed => (endsWithLineFeed ? count + 1 : count))
}

/** Reads backwards and stops as soon as there is enough: a log can be larger than the longest possible text. */
async function readTail(path: string, piecesWanted: (endsWithLineFeed: boolean) => number): Promise<string> {
  await using file = await open(path)
  let position = (await file.stat()).size
  const chunks: Buffer[] = []
  let pieces: number | undefined
  while (position > 0) {
    const length = Math.min(chunkSize, position)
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

/** Decodes once, over all bytes: a character may lie across the border of two chunks. */
function decode(first: Buffer, laterChunks: Buffer[]): string {
  return Buffer.concat([first, ...laterChunks.toReversed()]).toString("utf8")
}
