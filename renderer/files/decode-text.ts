/** A text in whatever encoding. */
export async function decodeText(bytes: Uint8Array): Promise<string> {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes)
  } catch {
    // Few texts need it, and it takes a megabyte of code.
    const { guessEncoding } = await import("../../common/guess-encoding.ts")
    return new TextDecoder(guessEncoding(bytes)).decode(bytes)
  }
}
