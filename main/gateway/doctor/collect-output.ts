import type { Readable } from "node:stream"
import { finished } from "node:stream/promises"
import { StringDecoder } from "node:string_decoder"

export interface CollectedOutput {
  /** What has come so far. */
  text(): string
  /** Resolves when nothing more can come. */
  ended: Promise<void>
}

/** Keeps the first `limit` bytes; `onTruncated` is told once of more. */
export function collectOutput(
  stream: Readable | null,
  limit: number,
  onTruncated: () => void,
): CollectedOutput {
  const chunks: Buffer[] = []
  let room = limit
  let isTruncated = false
  stream?.on("data", (chunk: Buffer) => {
    if (isTruncated) return
    isTruncated = chunk.length > room
    if (isTruncated) onTruncated()
    chunks.push(chunk.subarray(0, room))
    room -= chunk.length
  })
  return {
    // At once, since a chunk may begin within a letter. Half a letter at the cut is left out.
    text: () => new StringDecoder("utf8").write(Buffer.concat(chunks)),
    ended: stream ? finished(stream).catch(() => {}) : Promise.resolve(),
  }
}
