import { oldText } from "../../../../../common/old-text.ts"

export const isPlainText = (bytes: Uint8Array): boolean =>
  bytes.length > 0 && !bytes.subarray(0, 8192).includes(0)

/** Spreadsheet programs save tables in plain text as their country did before there was UTF-8. */
export function tableInUtf8(bytes: Uint8Array): Uint8Array {
  const decode = (encoding: string) => new TextDecoder(encoding, { fatal: true }).decode(bytes)
  try {
    decode("utf-8")
    return bytes
  } catch {
    return new TextEncoder().encode(oldText(decode))
  }
}
