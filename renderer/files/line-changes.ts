export interface LineChanges {
  added: number
  removed: number
}

/** How many lines a text gained and lost, whatever their line ends. */
export function countLineChanges(before: string, after: string): LineChanges {
  const old = linesOf(before)
  const now = linesOf(after)
  const shared = Math.min(old.length, now.length)
  let start = 0
  while (start < shared && old[start] === now[start]) start++
  let end = 0
  while (end < shared - start && old.at(-1 - end) === now.at(-1 - end)) end++

  const removed = old.slice(start, old.length - end)
  const added = now.slice(start, now.length - end)
  const common = longestCommonSubsequence(removed, added)
  return { added: added.length - common, removed: removed.length - common }
}

/** Each with its line feed: the last line of a text may lack it. */
const linesOf = (text: string): string[] => text.replaceAll("\r\n", "\n").match(/[^\n]*\n|[^\n]+/g) ?? []

const wordSize = 31
const full = 2 ** wordSize

/**
 * Only its length. Each line of `one` is a bit, and each line of `other` works on 31 of them at once by an addition,
 * whose carry goes on to the next 31. (Crochemore and others: "A fast and practical bit-vector algorithm for the
 * longest common subsequence problem", 2001.)
 */
function longestCommonSubsequence(one: readonly string[], other: readonly string[]): number {
  const places = new Map<string, Map<number, number>>()
  for (const [index, line] of one.entries()) {
    const words = places.get(line) ?? new Map<number, number>()
    places.set(line, words)
    const word = Math.floor(index / wordSize)
    words.set(word, (words.get(word) ?? 0) | (1 << (index % wordSize)))
  }

  const rows = new Int32Array(Math.ceil(one.length / wordSize)).fill(full - 1)
  for (const line of other) {
    let next = 0
    for (const [word, mask] of places.get(line) ?? []) {
      // The carry of the word before may have come this far already.
      if (word < next) continue
      next = add(rows, word, mask, places.get(line)!)
    }
  }

  let length = 0
  for (let index = 0; index < one.length; index++) {
    if (!(rows[Math.floor(index / wordSize)]! & (1 << (index % wordSize)))) length++
  }
  return length
}

/** Adds the places of a line from `word` on, as far as the carry reaches. Answers the first word that it left alone. */
function add(rows: Int32Array, word: number, mask: number, masks: ReadonlyMap<number, number>): number {
  let carry = 0
  let at = word
  let places = mask
  do {
    const row = rows[at]!
    const sum = row + (row & places) + carry
    carry = sum >= full ? 1 : 0
    rows[at] = (sum & (full - 1)) | (row & ~places)
    at++
    places = masks.get(at) ?? 0
  } while (carry && at < rows.length)
  return at
}
