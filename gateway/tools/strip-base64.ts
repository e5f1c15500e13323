/** Some lines of a text, or a note in their place. */
export type Piece = {
  text: string
  /** The number of its first line. */
  line: number
}

/**
 * Mails, address books, notebooks and web pages hold files and pictures as letters, in which a model sees nothing and
 * which fill its window. All of a text but these, in pieces that a line end stands between.
 */
export function withoutData(text: string, firstLine: number): Piece[] {
  // A key or a certificate has fewer lines.
  const beginnings = /^(?: *[a-z\d+/]{60,78}\r?\n){60}/gim
  const more = / *[a-z\d+/]{60,78}\r?\n/iy
  const pieces: Piece[] = []
  let done = 0
  let line = firstLine
  for (let found = beginnings.exec(text); found; found = beginnings.exec(text)) {
    let end = beginnings.lastIndex
    for (more.lastIndex = end; more.test(text); ) end = more.lastIndex
    beginnings.lastIndex = end
    if (!looksEncoded(found[0])) continue
    const before = text.slice(done, found.index)
    if (before) pieces.push({ text: withoutRuns(before.slice(0, -1)), line })
    line += lineEndsIn(before)
    const next = line + lineEndsIn(text.slice(found.index, end))
    pieces.push({
      text: `[Lines ${line} to ${next - 1} hold an encoded file: a command can decode it]`,
      line,
    })
    line = next
    done = end
  }
  return [...pieces, { text: withoutRuns(text.slice(done)), line }]
}

export const lineEndsIn = (text: string) => text.split("\n").length - 1

/** A list of hashes or genes has not all of these. A wide table or "\u4f60\u597d" has a sign at every few letters. */
const looksEncoded = (letters: string) =>
  [/[a-z]/, /[A-Z]/, /\d/, /[+/]/].every(kind => kind.test(letters)) &&
  letters.split(/[\\&#;]/).length < letters.length / 10

/**
 * Leaves out what stands in one line, and what is broken by "\n" or "&#10;". For all of it a single expression would need
 * too much room.
 */
function withoutRuns(text: string): string {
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
