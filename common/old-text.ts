/**
 * The words of a text that isn't UTF-8. Spreadsheets, banks and offices still save them as their country did before: in
 * China as GB18030, in the West as Windows-1252. `decode` throws when the text can't be in an encoding.
 */
export function oldText(decode: (encoding: string) => string): string {
  const western = decode("windows-1252")
  try {
    return isChinese(western) ? decode("gb18030") : western
  } catch {
    return western
  }
}

/**
 * Whether the bytes, here read as Western letters, are pairs that stand for common Chinese characters. Korean ones never
 * begin with the later half, and "AÇÃO" has plain letters around it. The gateway's tools go by the same rule.
 */
function isChinese(letters: string): boolean {
  const pairs = letters.slice(0, 65536).match(/[A-Za-z]?[^\0-\x7f][^\0-?]/g) ?? []
  const count = (kind: RegExp) => pairs.filter(pair => kind.test(pair)).length
  const isKorean = pairs.length > 9 && count(/^[\xc9-\xd7]/) < pairs.length / 25
  return !isKorean && count(/^[\xa1-\xa3\xb0-\xd7][\xa1-\xfe]/) > pairs.length * 0.7
}
