import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { applyEdits, edit } from "./edit.ts"

const change = (oldText: string, newText: string) => ({ oldText, newText })

test.each([
  ["replaces one passage", "a b c", [change("b", "x")], "a x c"],
  ["makes one edit after another", "a b", [change("a", "b2"), change("b2 b", "c")], "c"],
  ["keeps Windows line endings", "a\r\nb\r\nc\r\n", [change("a\nb", "x\ny\nz")], "x\r\ny\r\nz\r\nc\r\n"],
  ["replaces a passage that begins with a line break", "a\r\nb", [change("\nb", "\nc")], "a\r\nc"],
  ["takes special characters literally", "a.b $1 a+b", [change("a+b", "$& $1")], "a.b $1 $& $1"],
])("applyEdits %s", (_name, text, edits, expected) => {
  expect(applyEdits(text, edits)).toBe(expected)
})

test.each([
  ["missing", "a b", [change("c", "x")], "occurs 0 times"],
  ["different in its whitespace", "a\n\tb  c\nd", [change("  a\n b c\n", "x")], String.raw`"a\n\tb  c"`],
  ["different in its whitespace, and found several times", " a\n  a", [change("\ta", "x")], "several times"],
  ["found twice", "a a", [change("a", "x")], "occurs 2 times"],
  ["found twice, overlapping", "aaa", [change("aa", "x")], "occurs 2 times"],
  ["missing after the first edit", "a b", [change("a", "x"), change("a", "y")], "edit 2 occurs 0 times"],
  ["empty", "a", [change("", "x")], "empty"],
  [
    "different in characters that look alike",
    "Prix\u00a0: 5\u202f000 €\r\nL’ache\u00adteur [é]".normalize("NFD"),
    [change("Prix : 5 000 €\nL'acheteur [é]", "x")],
    String.raw`"Prix\u00a0: 5\u202f000 €\nL’ache\u00adteur [e\u0301]"`,
  ],
])("applyEdits refuses a passage that is %s", (_name, text, edits, reason) => {
  expect(() => applyEdits(text, edits)).toThrow(reason)
})

test("an edit that doesn't fit fails before the user is asked", () => {
  const cwd = mkdtempSync(join(tmpdir(), "edit-"))
  writeFileSync(join(cwd, "a.txt"), "a")
  const input = { path: "a.txt", edits: [change("b", "c")] }
  expect(() => edit.check!(input, toolContext(cwd))).toThrow("occurs 0 times")
  rmSync(cwd, { recursive: true })
})

test("concurrent edits of two chats in one file are all kept", async () => {
  const cwd = mkdtempSync(join(tmpdir(), "edit-"))
  writeFileSync(join(cwd, "a.txt"), "one two")
  const context = toolContext(cwd)
  const edits = [change("one", "1"), change("two", "2")]
  await Promise.all(edits.map(one => edit.run({ path: "a.txt", edits: [one] }, context)))
  expect(readFileSync(join(cwd, "a.txt"), "utf8")).toBe("1 2")
  rmSync(cwd, { recursive: true })
})
