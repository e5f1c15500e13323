import { largeValuePath } from "./messages.ts"

/** Bytes that the main process sent beside its messages, piece by piece: other answers come in between. */
export async function fetchLarge(id: number, index: number, size: number): Promise<Uint8Array> {
  const bytes = new Uint8Array(size)
  for (let start = 0; start < size; ) {
    const response = await fetch(`${largeValuePath}${id}/${index}/${start}`)
    if (!response.ok) throw new Error("The bytes of an answer got lost.")
    const piece = new Uint8Array(await response.arrayBuffer())
    bytes.set(piece, start)
    start += piece.length
  }
  return bytes
}
