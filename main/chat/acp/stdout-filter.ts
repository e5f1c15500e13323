import { acpLog } from "./acp-log.ts"

const lineFeed = 0x0a
const openBrace = 0x7b

/** Passes on lines that contain a message, and logs everything else that the agent prints. */
export function filterAcpStdout(): TransformStream<Uint8Array, Uint8Array> {
  /** The pieces of an incomplete line. Only new bytes are searched for its end, since a line can have 100 MB. */
  let pieces: Uint8Array[] = []
  return new TransformStream({
    transform(chunk, output) {
      let start = 0
      for (let end = chunk.indexOf(lineFeed); end >= 0; end = chunk.indexOf(lineFeed, start)) {
        pieces.push(chunk.subarray(start, end + 1))
        passLine(pieces, output)
        pieces = []
        start = end + 1
      }
      if (start < chunk.length) pieces.push(chunk.subarray(start))
    },
  })
}

function passLine(pieces: Uint8Array[], output: TransformStreamDefaultController<Uint8Array>): void {
  const first = firstVisibleByte(pieces)
  if (first === openBrace) for (const piece of pieces) output.enqueue(piece)
  else if (first !== undefined)
    acpLog.info(
      `[stdout] ${Buffer.concat(pieces)
        .toString()
        .replace(/\r?\n$/, "")}`,
    )
}

function firstVisibleByte(pieces: Uint8Array[]): number | undefined {
  for (const piece of pieces) {
    const byte = piece.find(value => value > 0x20)
    if (byte !== undefined) return byte
  }
  return undefined
}
