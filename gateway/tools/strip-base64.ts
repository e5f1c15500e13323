/** Some lines of a text, or a note that replaces them. */
export type Piece = {
  text: string
  /** The number of the piece's first line. */
  line: number
}

/**
 * Removes files and images that are encoded as base64, as in mails, address books, notebooks and web pages: a model
 * can't read them, and they fill its context window. Returns the rest in pieces, to be joined with line feeds.
 */
export function stripBase64(text: string, firstLine: number): Piece[] {
  // A key or a certificate has fewer lines.
  const beginnings = /^(?: *[a-z\d+/]{60,78}\r?\n){60}/gim
  const more = / *[a-z\d+/]{60,78}\r?\n/iy
  const pieces: Piece[] = []
  let done = 0
  let line = firstLine
  for (let found = beginnings.exec(text); found; found = beginnings.exec(text)) {
    let end = beginnings.lastIndex
    more.lastIndex = end
    while (more.test(text)) end = more.lastIndex
    beginnings.lastIndex = end
    if (!looksEncoded(found[0])) continue
    const before = text.slice(done, found.index)
    if (before) pieces.push({ text: stripInlineBase64(before.slice(0, -1)), line })
    line += lineEndsIn(before)
    const next = line + lineEndsIn(text.slice(found.index, end))
    pieces.push({
      text: `[Lines ${line} to ${next - 1} hold an encoded file: a command can decode it]`,
      line,
    })
    line = next
    done = end
  }
  return [...pieces, { text: stripInlineBase64(text.slice(done)), line }]
}

export const lineEndsIn = (text: string) => text.split("\n").length - 1

/**
 * Whether characters look like base64. Hashes and genes lack some of these kinds, and a wide table or "\u4f60\u597d"
 * has special characters in between.
 */
const looksEncoded = (letters: string) =>
  [/[a-z]/, /[A-Z]/, /\d/, /[+/]/].every(kind => kind.test(letters)) &&
  letters.split(/[\\&#;]/).length < letters.length / 10

/**
 * Removes base64 from within lines, including data that is broken by "\n" or "&#10;". The end is searched separately: a
 * single expression for all of it would need too much memory.
 */
function stripInlineBase64(text: string): string {
  const beginnings = /(?<![\w+/=\\&#;])[\w+/=\\&#;]{1000}/g
  const ends = /[^\w+/=\\&#;]|$/g
  let shown = ""
  let done = 0
  for (let found = beginnings.exec(text); found; found = beginnings.exec(text)) {
    ends.lastIndex = beginnings.lastIndex
    const end = ends.exec(text)!.index
    beginnings.lastIndex = end
    if (!looksEncoded(found[0])) continue
    shown += `${text.slice(done, found.index)}[… ${end - found.index} characters of base64 left out …]`
    done = end
  }
  return shown + text.slice(done)
}
