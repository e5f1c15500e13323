export const isPlainText = (bytes: Uint8Array): boolean =>
  bytes.length > 0 && !bytes.subarray(0, 8192).includes(0)

/** Spreadsheet programs save tables in plain text as their country did before there was UTF-8. */
export function tableInUtf8(bytes: Uint8Array): Uint8Array {
  if (decode(bytes, "utf-8") !== undefined) return bytes
  const western = new TextDecoder("windows-1252").decode(bytes)
  const chinese = isWestern(western) ? undefined : decode(bytes, "gb18030")
  return new TextEncoder().encode(chinese ?? western)
}

function decode(bytes: Uint8Array, encoding: string): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

/** Letters with accents stand among plain ones. Read so, a Chinese word has nothing but accents. */
function isWestern(text: string): boolean {
  const accents = text.match(/[^\0-\x7f]+/g) ?? []
  const amongLetters = text.match(/(?<=[a-z])[^\0-\x7f]+|[^\0-\x7f]+(?=[a-z])/gi) ?? []
  return amongLetters.length * 2 > accents.length
}
