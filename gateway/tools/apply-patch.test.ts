import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, describe, expect, test } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { applyPatch } from "./apply-patch.ts"
import { parsePatch } from "./patch-grammar.ts"
import { versionOf } from "./text-file.ts"

const patch = (...lines: string[]) => ["*** Begin Patch", ...lines, "*** End Patch"].join("\n")
const update = (...lines: string[]) => patch("*** Update File: a.txt", ...lines)

describe("the form", () => {
  const changed = (oldLines: string[], newLines: string[], more: object = {}) => [
    { kind: "update", path: "a.txt", chunks: [{ oldLines, newLines, atEnd: false, ...more }] },
  ]
  test.each([
    ["the first change needs no marker", update("-old", "+new"), changed(["old"], ["new"])],
    [
      "a marker can name a line above",
      update("@@ def f():", "-old"),
      changed(["old"], [], { after: "def f():" }),
    ],
    ["numbers behind a marker are ignored", update("@@ -3,2 +3 @@", "-old"), changed(["old"], [])],
    [
      "and a line behind the numbers is not",
      update("@@ -3 +3,0 @@ def f():", "-old"),
      changed(["old"], [], { after: "def f():" }),
    ],
    ["an empty line is context", update("-old", "+new", ""), changed(["old", ""], ["new", ""])],
    ["the end of the file", update("-old", "*** End of File"), changed(["old"], [], { atEnd: true })],
    ["wrapped as a here-document", `<<'EOF'\n${update("-old")}\nEOF`, changed(["old"], [])],
    [
      "a new file",
      patch("*** Add File: n.txt", "+a", "+b"),
      [{ kind: "add", path: "n.txt", contents: "a\nb\n" }],
    ],
    [
      "a renamed file",
      update("*** Move to: b.txt", "", " x"),
      [
        {
          kind: "update",
          path: "a.txt",
          movePath: "b.txt",
          chunks: [{ oldLines: ["x"], newLines: ["x"], atEnd: false }],
        },
      ],
    ],
  ])("%s", (_name, text, hunks) => expect(parsePatch(text)).toEqual(hunks))

  test.each([
    ["nothing between the markers", patch()],
    ["a here-document with another end", `<<EOF\n${update("-old")}\nEOX`],
    ["no end marker", "*** Begin Patch\n*** Delete File: a"],
    ["an update without a change", update()],
    ["a second change without a marker", update("-a", "*** End of File", "-b")],
    ["a marker with nothing behind it", update("@@")],
    ["numbers alone for the place of new lines", update("@@ -1,0 +2 @@", "+new")],
    ["an end of file with no line before it", update("@@", "*** End of File")],
    ["an empty line between two files", patch("*** Delete File: a", "", "*** Delete File: b")],
    ["an unknown header", patch("*** Rename File: a")],
  ])("refuses %s", (_name, text) => expect(() => parsePatch(text)).toThrow())
})

describe("the files", () => {
  let cwd: string
  const put = (name: string, text: string) => writeFileSync(join(cwd, name), text)
  const get = (name: string) => readFileSync(join(cwd, name), "utf8")
  const apply = (input: string) => applyPatch.run({ input }, toolContext(cwd))

  beforeEach(() => {
    cwd = mkdtempSync(join(tmpdir(), "patch-"))
  })
  afterEach(() => rmSync(cwd, { recursive: true }))

  test.each([
    [
      "in order, each below the one before",
      "x\n1\nx\n2\n",
      update("-x", "+y", "@@ 1", "-x", "+z"),
      "y\n1\nz\n2\n",
    ],
    ["Windows line endings stay", "a\r\nb\r\n", update(" a", "+n"), "a\r\nn\r\nb\r\n"],
    ["a last line without an ending stays so", "a\nb", update("-b", "+c"), "a\nc"],
    ["lines alone go to the end", "a\n", update("+b"), "a\nb\n"],
    ["the passage at the end of the file", "x\na\nx\n", update("-x", "+y", "*** End of File"), "x\na\ny\n"],
    ["an empty line that only ends the patch", "a\nb\n", update("-a", "+c", ""), "c\nb\n"],
  ])("%s", async (_name, before, text, after) => {
    put("a.txt", before)
    await apply(text)
    expect(get("a.txt")).toBe(after)
  })

  test.each([
    ["by a line above it", "a\nx\nb\nx\n", update("@@ b", "-x", "+y"), "a\nx\nb\ny\n"],
    [
      "by one that stands above the passage before",
      "f\n1\nx\nx\n",
      update("@@ f", "-1", "@@ f", " x", "-x"),
      "f\nx\n",
    ],
    ["by what comes after it", "x\n1\nx\n2\n", update("-x", "+y", "@@", "-1"), "y\nx\n2\n"],
    ["where nothing changes there", "x\n1\nx\n", update(" x", "@@", "-1"), "x\nx\n"],
  ])("one of several places is known %s", async (_name, before, text, after) => {
    put("a.txt", before)
    await apply(text)
    expect(get("a.txt")).toBe(after)
  })

  test.each([
    ["without a line above it", "x\n1\nx\n", update("-x", "+y")],
    ["with numbers alone", "x\n1\nx\n", update("@@ -3 +3 @@", "-x", "+y")],
    ["with one that stands there twice, too", "f\nx\nf\nx\n", update("@@ f", "-x", "+y")],
  ])("a change that fits in several places is refused %s", async (_name, before, text) => {
    put("a.txt", before)
    await expect(apply(text)).rejects.toThrow(/several places .* lines \d, \d/)
    expect(get("a.txt")).toBe(before)
  })

  test("deleted and added again, a file is replaced as by write", async () => {
    put("a.txt", "old\r\n")
    const input = patch("*** Delete File: a.txt", "*** Add File: a.txt", "+new")
    const context = toolContext(cwd)
    expect(() => applyPatch.check!({ input }, context)).toThrow("read all of it first")
    await expect(applyPatch.run({ input }, context)).rejects.toThrow("read all of it first")
    expect(get("a.txt")).toBe("old\r\n")
    const result = await applyPatch.run({ input }, { ...context, knownVersion: versionOf })
    expect(result).toMatchObject({ details: { modified: 1, added: 0, before: { "a.txt": "old\r\n" } } })
    expect(get("a.txt")).toBe("new\r\n")
  })

  test("a renamed file keeps its mode", async () => {
    put("a.txt", "x\n")
    chmodSync(join(cwd, "a.txt"), 0o755)
    await apply(update("*** Move to: b.txt", "-x", "+y"))
    expect(existsSync(join(cwd, "a.txt"))).toBe(false)
    expect(get("b.txt")).toBe("y\n")
    expect(statSync(join(cwd, "b.txt")).mode & 0o777).toBe(0o755)
  })

  test.each([
    ["a passage that is not there", ["*** Update File: a.txt", "-nowhere"]],
    ["a new file that exists", ["*** Add File: a.txt", "+b"]],
    ["a missing file", ["*** Delete File: none.txt"]],
  ])("all or none: %s", async (_name, wrong) => {
    put("a.txt", "a\n")
    await expect(apply(patch("*** Add File: new.txt", "+n", ...wrong))).rejects.toThrow()
    expect(readdirSync(cwd)).toEqual(["a.txt"])
    expect(get("a.txt")).toBe("a\n")
  })
})
