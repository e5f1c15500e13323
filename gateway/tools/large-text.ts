import { closeSync, openSync, readSync } from "node:fs"
import { decodeText } from "./decode-text.ts"

/** Detects the encoding of a large file from its beginning. Returns undefined for a binary file. */
export function encodingOf(path: string) {
  const [beginning] = readChunks(path, 8192)
  return beginning && decodeText(beginning)?.encoding
}

/** Reads a large text, such as a log, in chunks of whole lines. Each chunk reuses the memory of the one before. */
export function* readChunks(path: string, size = 1024 * 1024): Generator<Buffer> {
  const file = openSync(path, "r")
  try {
    const piece = Buffer.alloc(size)
    for (let position = 0; ; ) {
      const bytes = piece.subarray(0, readSync(file, piece, { position }))
      if (!bytes.length) return
      const whole = bytes.length < size ? bytes : wholeLines(bytes)
      yield whole
      position += whole.length
    }
  } finally {
    closeSync(file)
  }
}

/** Returns the whole lines of a chunk, or its whole characters if it is all one line. */
function wholeLines(bytes: Buffer): Buffer {
  let end = bytes.lastIndexOf("\n") + 1
  if (!end) {
    end = bytes.length - 1
    while (end > bytes.length - 4 && (bytes[end]! & 0xc0) === 0x80) end--
  }
  return bytes.subarray(0, end)
}
