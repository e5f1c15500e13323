import { guessEncoding } from "../../../../../common/guess-encoding.ts"

export const isPlainText = (bytes: Uint8Array): boolean =>
  bytes.length > 0 && !bytes.subarray(0, 8192).includes(0)

/** Spreadsheet programs save tables in plain text as their country did before there was UTF-8. */
export function tableInUtf8(bytes: Uint8Array): Uint8Array {
  try {
    new TextDecoder("utf-8", { fatal: true }).decode(bytes)
    return bytes
  } catch {
    return new TextEncoder().encode(new TextDecoder(guessEncoding(bytes)).decode(bytes))
  }
}
