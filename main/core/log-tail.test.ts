import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { readLastPieces, readTextTail } from "./log-tail.ts"

const path = join(mkdtempSync(join(tmpdir(), "log-tail-")), "a.log")

test.each([
  ["a\nb\nc\n", 2, "c\n", "b\nc\n"],
  ["a\nb\nc\n", 3, "b\nc\n", "a\nb\nc\n"],
  ["a\nb\nc\n", 9, "a\nb\nc\n", "a\nb\nc\n"],
  ["a\nb\nc", 2, "b\nc", "b\nc"],
  ["a\n\n\n", 1, "", "\n"],
  ["", 5, "", ""],
])("reads the tail of %j with a limit of %i lines", async (text, count, pieces, lines) => {
  writeFileSync(path, text)
  expect(await readLastPieces(path, count)).toBe(pieces)
  expect(await readTextTail(path, count)).toBe(lines)
})

test("characters that span two chunks stay intact", async () => {
  const line = "一日中ずっと。"
  const text = `${line.repeat(30_000)}\n${line}\n`
  writeFileSync(path, text)
  expect(await readTextTail(path, 1)).toBe(`${line}\n`)
  expect(await readTextTail(path, 2)).toBe(text)
})
