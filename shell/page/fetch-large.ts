import { largeValuePath, pieceBytes } from "./messages.ts"

/**
 * While pieces are on their way, the main process prepares the next ones. With this, a long chat takes three quarters
 * of the time.
 */
const maxConcurrentPieces = 4

/** Fetches what the main process sends outside of its messages, in pieces: other responses can come in between. */
export async function fetchLarge(id: number, index: number, size: number): Promise<Uint8Array> {
  const bytes = new Uint8Array(size)
  let next = 0
  const fetchPieces = async () => {
    while (next < size) {
      const start = next
      next += pieceBytes
      const response = await fetch(`${largeValuePath}${id}/${index}/${start}`)
      if (!response.ok) throw new Error("The bytes of an answer got lost.")
      bytes.set(new Uint8Array(await response.arrayBuffer()), start)
    }
  }
  await Promise.all(Array.from({ length: maxConcurrentPieces }, fetchPieces))
  return bytes
}
