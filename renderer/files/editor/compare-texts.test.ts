import { expect, test } from "vitest"
import { compareTexts } from "./compare-texts.ts"

const numbered = (count: number) =>
  Array.from({ length: count }, (_, index) => `const value${index} = compute(${index})\n`)

/** Applies the changes to `before`, and counts the characters that they replace. */
function replayed(before: string, after: string) {
  let [text, at, replaced] = ["", 0, 0]
  for (const { fromA, toA, fromB, toB } of compareTexts(before, after)) {
    text += before.slice(at, fromA) + after.slice(fromB, toB)
    replaced += toA - fromA
    at = toA
  }
  return { text: text + before.slice(at), replaced }
}

test.each([60, 2000, 40_000])(
  "a few changed lines in a text of %i lines are found as small changes",
  count => {
    const before = numbered(count)
    const after = before.map((line, index) =>
      index % (count / 5) === 3 ? line.replace("compute", "derive") : line,
    )
    after.splice(count / 2, 1, "// new\n", "// lines\n")
    const { text, replaced } = replayed(before.join(""), after.join(""))
    expect(text).toBe(after.join(""))
    expect(replaced).toBeLessThan(100)
  },
)

test("applying the changes between texts without common lines gives the new text", () => {
  const before = numbered(5000).join("")
  const after = before.replaceAll("const", "let").replaceAll("compute", "derive")
  expect(replayed(before, after).text).toBe(after)
})
