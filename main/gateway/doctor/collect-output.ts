import type { Readable } from "node:stream"
import { finished } from "node:stream/promises"
import { StringDecoder } from "node:string_decoder"

export interface CollectedOutput {
  /** Returns the output received so far. */
  text(): string
  /** Resolves when the stream has ended or failed. */
  ended: Promise<void>
}

/** Collects the first `limit` bytes of a stream. `onTruncated` is called once if there are more. */
export function collectOutput(
  stream: Readable | null,
  limit: number,
  onTruncated: () => void,
): CollectedOutput {
  const chunks: Buffer[] = []
  let remainingBytes = limit
  let isTruncated = false
  stream?.on("data", (chunk: Buffer) => {
    if (isTruncated) return
    isTruncated = chunk.length > remainingBytes
    if (isTruncated) onTruncated()
    chunks.push(chunk.subarray(0, remainingBytes))
    remainingBytes -= chunk.length
  })
  return {
    // Decodes all chunks in one go, since a character can be split between two. One that is incomplete at the end is
    // left out.
    text: () => new StringDecoder("utf8").write(Buffer.concat(chunks)),
    ended: stream ? finished(stream).catch(() => {}) : Promise.resolve(),
  }
}
