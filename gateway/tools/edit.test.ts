import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { applyEdits, edit } from "./edit.ts"

const change = (oldText: string, newText: string) => ({ oldText, newText })

test.each([
  ["one passage", "a b c", [change("b", "x")], "a x c"],
  ["one after another", "a b", [change("a", "b2"), change("b2 b", "c")], "c"],
  ["Windows line endings stay", "a\r\nb\r\nc\r\n", [change("a\nb", "x\ny\nz")], "x\r\ny\r\nz\r\nc\r\n"],
  ["a passage that begins with a line feed", "a\r\nb", [change("\nb", "\nc")], "a\r\nc"],
  ["signs with a meaning elsewhere", "a.b $1 a+b", [change("a+b", "$& $1")], "a.b $1 $& $1"],
])("%s", (_name, text, edits, expected) => {
  expect(applyEdits(text, edits)).toBe(expected)
})

test.each([
  ["missing", "a b", [change("c", "x")], "occurs 0 times"],
  ["other in its blanks", "a\n\tb  c\nd", [change("  a\n b c\n", "x")], String.raw`"a\n\tb  c"`],
  ["other in its blanks, twice", " a\n  a", [change("\ta", "x")], "several times"],
  ["twice", "a a", [change("a", "x")], "occurs 2 times"],
  ["twice, overlapping", "aaa", [change("aa", "x")], "occurs 2 times"],
  ["only the second is wrong", "a b", [change("a", "x"), change("a", "y")], "edit 2 occurs 0 times"],
  ["empty", "a", [change("", "x")], "empty"],
  [
    "there with signs that a model doesn't tell apart",
    "Prix\u00a0: 5\u202f000 €\r\nL’ache\u00adteur [é]".normalize("NFD"),
    [change("Prix : 5 000 €\nL'acheteur [é]", "x")],
    String.raw`"Prix\u00a0: 5\u202f000 €\nL’ache\u00adteur [e\u0301]"`,
  ],
])("refuses a passage that is %s", (_name, text, edits, reason) => {
  expect(() => applyEdits(text, edits)).toThrow(reason)
})

test("what two chats change in one file at the same time is all kept", async () => {
  const cwd = mkdtempSync(join(tmpdir(), "edit-"))
  writeFileSync(join(cwd, "a.txt"), "one two")
  const context = toolContext(cwd)
  const edits = [change("one", "1"), change("two", "2")]
  await Promise.all(edits.map(one => edit.run({ path: "a.txt", edits: [one] }, context)))
  expect(readFileSync(join(cwd, "a.txt"), "utf8")).toBe("1 2")
  rmSync(cwd, { recursive: true })
})
