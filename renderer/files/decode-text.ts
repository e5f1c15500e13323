/** Decodes a text. Any encoding but UTF-8 is a guess. */
export async function decodeText(bytes: Uint8Array): Promise<string> {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes)
  } catch {
    // Imported on demand: few texts need it, and it is a megabyte of code.
    const { guessEncoding } = await import("../../common/guess-encoding.ts")
    return new TextDecoder(guessEncoding(bytes)).decode(bytes)
  }
}
