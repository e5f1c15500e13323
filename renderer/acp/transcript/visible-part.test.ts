import { expect, test } from "vitest"
import { visiblePart } from "./visible-part.ts"

const shown = (text: string, isGrowing?: boolean) => visiblePart({ kind: "markdown", text }, isGrowing)?.text

test.each([
  ["The report:\nMEDIA:/home/ann/report.pdf\nAnd more.", "The report:\nAnd more."],
  ['The report:\r\nmedia: "/a b.pdf"', "The report:"],
  ["MEDIA:/a.pdf\nMEDIA:/b.pdf", undefined],
  ["```\nMEDIA:/a.pdf\n```", "```\nMEDIA:/a.pdf\n```"],
  ["Write `MEDIA:/a.pdf` there.", "Write `MEDIA:/a.pdf` there."],
  ["One\nMED", "One\nMED"],
])("the reply %j is shown as %j", (text, expected) => expect(shown(text)).toBe(expected))

test.each([
  ["One\nMED", "One\n"],
  ['One\nMEDIA:"/home/ann', "One\n"],
  ["MEDIA:/home", undefined],
  ["One\nMedical", "One\nMedical"],
  ["```\nMEDIA:/home", "```\nMEDIA:/home"],
])("the growing reply %j is shown as %j", (text, expected) => expect(shown(text, true)).toBe(expected))

test("a text without MEDIA: lines is returned as the same object", () => {
  const part = { kind: "markdown", text: "Nothing" } as const
  expect(visiblePart(part, true)).toBe(part)
})
