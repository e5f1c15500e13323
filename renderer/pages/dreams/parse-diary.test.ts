import { expect, test } from "vitest"
import { parseDreamDiary } from "./parse-diary.ts"

const entry = (date: string, summary: string) => expect.objectContaining({ date, summary })

test.each([
  ["no content", undefined, []],
  ["only whitespace", " \n", []],
  [
    "headings, references and list markers",
    "*2026-04-02*\n\n- Met Anna today [1]\nReflections\nSecond line",
    [entry("2026-04-02", "Met Anna today Second line")],
  ],
  ["an empty entry", "# Dreams\n *2026-04-02*\nWhat Happened\n ----- \r\nUndated", [entry("", "Undated")]],
  ["more than three lines", "One\ntwo\nthree\nfour", [entry("", "One two three")]],
  [
    "other text around its markers",
    "Mine\n<!-- brantlix:dreaming:diary:start -->\nDreamt\n<!-- brantlix:dreaming:diary:end -->\n---\nMine",
    [entry("", "Dreamt")],
  ],
  [
    "a missing end marker",
    "Mine\n<!-- brantlix:dreaming:diary:start -->\nDreamt",
    [entry("", "Mine Dreamt")],
  ],
])("parses a diary with %s", (_, content, entries) => {
  expect(parseDreamDiary(content)).toEqual(entries)
})
