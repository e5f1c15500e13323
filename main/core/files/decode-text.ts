import { isUtf8 } from "node:buffer"

/**
 * The words of a text in whatever encoding. Of any but UTF-8 it is only a guess, and such a file must not be written
 * anew.
 */
export async function decodeText(bytes: Buffer): Promise<string> {
  if (isUtf8(bytes)) return bytes.toString()
  // Few texts need it.
  const { guessEncoding } = await import("../../../common/guess-encoding.ts")
  return new TextDecoder(guessEncoding(bytes)).decode(bytes)
}
