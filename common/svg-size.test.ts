import { expect, test } from "vitest"
import { isSvgTooLarge } from "./svg-size.ts"

/** Each group draws the one before it ten times. `draw` returns the element that does so. */
const nested = (depth: number, draw = (id: string) => `<use href="#${id}"/>`) => {
  const groups = Array.from(
    { length: depth },
    (_, at) => `<g id="g${at + 1}">${draw(`g${at}`).repeat(10)}</g>`,
  )
  return `<svg><g id="g0"><rect/></g>${groups.join("")}</svg>`
}
const points = `<path id="m" d="M0 0h9"/>${'<use clip-path="url(#c)" xlink:href="#m" fill="url(#f)"/>'.repeat(90_000)}`

test.each([
  ["groups that draw each other ten times", nested(9), true],
  ["masks that use each other", nested(9, id => `<rect mask='url("#${id}")'></rect>`), true],
  ["a part that draws itself", `<svg><g id="a">${'<use href="#a"/>'.repeat(100)}</g></svg>`, false],
  ["a symbol in a symbol in a symbol", nested(3), false],
  ["a chart with 90,000 points", `<svg><clipPath id="c"><rect/></clipPath>${points}</svg>`, false],
  ["a tag without an end", `<svg ${"a ".repeat(1_000_000)}`, false],
  ["a name without an end", `<${"a".repeat(1_000_000)}`, false],
  ["a hundred thousand nested groups", '<g id="a">'.repeat(100_000), true],
])("$0: too large is $2", (_name, source, isTooLarge) => {
  expect(isSvgTooLarge(source)).toBe(isTooLarge)
})
