import { isUtf8 } from "node:buffer"

/** Decodes a text in any encoding. Unless it is UTF-8, the encoding is a guess, and the file must not be rewritten. */
export async function decodeText(bytes: Buffer): Promise<string> {
  if (isUtf8(bytes)) return bytes.toString()
  // Imported only when needed, since most texts are UTF-8.
  const { guessEncoding } = await import("../../../common/guess-encoding.ts")
  return new TextDecoder(guessEncoding(bytes)).decode(bytes)
}
