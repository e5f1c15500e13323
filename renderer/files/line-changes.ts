export interface LineChanges {
  added: number
  removed: number
}

/** Counts the added and removed lines. Windows line ends and others are the same. */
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

/** Splits a text into lines with their line feeds, since the last line may not have one. */
const linesOf = (text: string): string[] => text.replaceAll("\r\n", "\n").match(/[^\n]*\n|[^\n]+/g) ?? []

const wordSize = 31
const full = 2 ** wordSize

/**
 * Returns the length of the longest common subsequence. Each line of `one` is a bit, and each line of `other` updates
 * 31 of them at a time by an addition, whose carry continues in the next 31. (Crochemore and others: "A fast and
 * practical bit-vector algorithm for the longest common subsequence problem", 2001.)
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
      // The carry from an earlier word has already updated this one.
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

/**
 * Updates the words from `word` on, as far as the carry reaches. Returns the index of the first word that it has left
 * unchanged.
 */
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
