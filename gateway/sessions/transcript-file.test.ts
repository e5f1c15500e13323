import { appendFileSync, mkdtempSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { holdRecordsOf, isQuicklyReadable, recordsOf } from "./transcript-file.ts"

let folder = ""
let file = ""
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "transcript-"))
  file = join(folder, "chat.jsonl")
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const line = (id: string, text = "") => `${JSON.stringify({ type: "message", id, text })}\n`
const ids = () => recordsOf(file).map(({ id }) => id)
const long = (count: number, name: string) =>
  Array.from({ length: count }, (_, index) => line(`${name}${index}`, "ü".repeat(1000))).join("")

test.each([
  ["has grown", () => appendFileSync(file, line("c")), ["a", "b", "c"]],
  ["was shortened", () => writeFileSync(file, line("a")), ["a"]],
  ["was deleted", () => rmSync(file), []],
  ["was replaced", () => replaceWith(line("x") + line("b") + line("c")), ["x", "b", "c"]],
  ["was overwritten", () => writeFileSync(file, line("x") + line("y") + line("z")), ["x", "y", "z"]],
  ["has a corrupt line", () => appendFileSync(file, `{"type":"mess\n\r\n${line("c")}`), ["a", "b", "c"]],
  ["ends without a line break", () => appendFileSync(file, line("c").trim()), ["a", "b", "c"]],
])("recordsOf returns the right records of a file that %s", (_, change, expected) => {
  writeFileSync(file, line("a") + line("b"))
  expect(ids()).toEqual(["a", "b"])
  change()
  expect(ids()).toEqual(expected)
  if (expected.length) appendFileSync(file, `\n${line("last")}`)
  expect(ids()).toEqual(expected.length ? [...expected, "last"] : [])
})

function replaceWith(text: string) {
  writeFileSync(`${file}.new`, text)
  renameSync(`${file}.new`, file)
}

test("a long transcript is read in the background, even if it changes meanwhile", async () => {
  writeFileSync(file, long(2000, "a") + line("one", "x".repeat(3 * 1024 * 1024)))
  expect(isQuicklyReadable(file)).toBe(false)
  const reading = holdRecordsOf(file)
  let answers = 0
  const others = setInterval(() => answers++, 0)
  appendFileSync(file, line("more"))
  const letGo = await reading
  clearInterval(others)
  expect(answers).toBeGreaterThan(0)
  expect(isQuicklyReadable(file)).toBe(true)
  expect(ids()).toHaveLength(2002)
  expect(ids().slice(-2)).toEqual(["one", "more"])
  letGo()

  replaceWith(long(3000, "b"))
  const again = holdRecordsOf(file)
  replaceWith(long(2500, "c"))
  ;(await again)()
  expect(ids()).toHaveLength(2500)
  expect(ids()[0]).toBe("c0")
})
