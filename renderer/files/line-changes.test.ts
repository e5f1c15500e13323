import { expect, test } from "vitest"
import { countLineChanges } from "./line-changes.ts"

test.each([
  ["", "a\nb\n", { added: 2, removed: 0 }],
  ["", "\n", { added: 1, removed: 0 }],
  ["a\r\nb\r\n", "a\nb\n", { added: 0, removed: 0 }],
  // The last line gained a line feed.
  ["a", "a\nb", { added: 2, removed: 1 }],
  ["a\nb\nc\n", "c\na\nb\n", { added: 1, removed: 1 }],
])("counts the changed lines from %j to %j", (before, after, changes) => {
  expect(countLineChanges(before, after)).toEqual(changes)
})

/** The textbook algorithm, with a table of both texts' lines. */
function commonLines(one: string[], other: string[]): number {
  let row = new Array(other.length + 1).fill(0)
  for (const line of one) {
    const next = [0]
    for (const [index, match] of other.entries()) {
      next.push(line === match ? row[index] + 1 : Math.max(row[index + 1], next[index]!))
    }
    row = next
  }
  return row.at(-1)
}

test("long texts with many equal lines get the same counts as with the textbook algorithm", () => {
  let seed = 7
  const random = (limit: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % limit
  }
  for (let round = 0; round < 60; round++) {
    const kinds = 2 + random(40)
    const lines = () => Array.from({ length: random(150) }, () => `${random(kinds)}\n`)
    const [before, after] = [lines(), lines()]
    const common = commonLines(before, after)
    expect(countLineChanges(before.join(""), after.join(""))).toEqual({
      added: after.length - common,
      removed: before.length - common,
    })
  }
})
