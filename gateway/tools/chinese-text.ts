/** The words of a text that is no UTF-8, if they are Chinese: Excel, WPS and Notepad save them as GB18030 in China. */
export function chineseText(bytes: Buffer): string | undefined {
  if (!isChinese(bytes.toString("latin1", 0, 65536))) return undefined
  try {
    return new TextDecoder("gb18030", { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

/**
 * Whether the bytes, here read as Western letters, are pairs that stand for common Chinese characters. Korean ones never
 * begin with the later half, and "AÇÃO" has plain letters around it. The application goes by the same rule.
 */
function isChinese(letters: string): boolean {
  const pairs = letters.match(/[A-Za-z]?[^\0-\x7f][^\0-?]/g) ?? []
  const count = (kind: RegExp) => pairs.filter(pair => kind.test(pair)).length
  const isKorean = pairs.length > 9 && count(/^[\xc9-\xd7]/) < pairs.length / 25
  return !isKorean && count(/^[\xa1-\xa3\xb0-\xd7][\xa1-\xfe]/) > pairs.length * 0.7
}
