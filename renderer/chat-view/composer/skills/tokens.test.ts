import { expect, test } from "vitest"
import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { findTokens, withoutSkill } from "./tokens.ts"

test.each([
  ["/report  for May", ["/report  "]],
  ["/report for May", []],
  ["/report   for", ["/report  "]],
  ["/a  /b  \n/c  ", ["/a  ", "/b  ", "/c  "]],
  ["请用/周报  写", ["/周报  "]],
  ["(/report  )", ["/report  "]],
  ["and/or  src/index.ts  ./run  ~/a  https://x.org/y  24/7  ", []],
  ["//  a comment\n/  ", []],
])("the text %j contains the skill tokens %j", (text, tokens) => {
  expect(findTokens(text).map(({ start, end }) => text.slice(start, end))).toEqual(tokens)
})

const report = { name: "report", aliases: ["Weekly"] } as QuickAccessSkill

test.each([
  ["Please /report  write", "Please write"],
  ["/REPORT  one\n\n\ttwo  three /weekly  ", "one\n\n\ttwo  three"],
  ["/report  \n    if x:\n        /usr/bin  4 KB\n", "    if x:\n        /usr/bin  4 KB"],
])("removing a skill from %j leaves the rest as typed", (text, rest) =>
  expect(withoutSkill(text, report)).toBe(rest),
)

test("searching long data without whitespace for tokens stays fast", () => {
  const data = "ab/+".repeat(500_000)
  const start = performance.now()
  expect(findTokens(`${data}  ${" ".repeat(100_000)}`)).toEqual([])
  expect(performance.now() - start).toBeLessThan(5000)
})
