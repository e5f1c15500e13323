import { expect, test } from "vitest"
import { parseDreamDiary } from "./parse-diary.ts"

const entry = (date: string, summary: string) => expect.objectContaining({ date, summary })

test.each([
  ["nothing", undefined, []],
  ["blank text", " \n", []],
  [
    "headings, references and marks of a list",
    "*2026-04-02*\n\n- Met Anna today [1]\nReflections\nSecond line",
    [entry("2026-04-02", "Met Anna today Second line")],
  ],
  [
    "an entry that holds nothing",
    "# Dreams\n *2026-04-02*\nWhat Happened\n ----- \r\nUndated",
    [entry("", "Undated")],
  ],
  ["more than three lines", "One\ntwo\nthree\nfour", [entry("", "One two three")]],
  [
    "a file that holds more than the diary",
    "Mine\n<!-- brantlix:dreaming:diary:start -->\nDreamt\n<!-- brantlix:dreaming:diary:end -->\n---\nMine",
    [entry("", "Dreamt")],
  ],
  [
    "a diary without its end",
    "Mine\n<!-- brantlix:dreaming:diary:start -->\nDreamt",
    [entry("", "Mine Dreamt")],
  ],
])("reads %s", (_, content, entries) => {
  expect(parseDreamDiary(content)).toEqual(entries)
})
