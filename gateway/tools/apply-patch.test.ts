import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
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

describe("parsePatch", () => {
  const changed = (oldLines: string[], newLines: string[], more: object = {}) => [
    { kind: "update", path: "a.txt", chunks: [{ oldLines, newLines, atEnd: false, ...more }] },
  ]
  test.each([
    ["accepts a first change without a marker", update("-old", "+new"), changed(["old"], ["new"])],
    [
      "takes the text of a marker for a line above the change",
      update("@@ def f():", "-old"),
      changed(["old"], [], { after: "def f():" }),
    ],
    ["ignores line numbers in a marker", update("@@ -3,2 +3 @@", "-old"), changed(["old"], [])],
    [
      "takes the text after the line numbers",
      update("@@ -3 +3,0 @@ def f():", "-old"),
      changed(["old"], [], { after: "def f():" }),
    ],
    ["takes an empty line for context", update("-old", "+new", ""), changed(["old", ""], ["new", ""])],
    [
      "reads the marker for the end of the file",
      update("-old", "*** End of File"),
      changed(["old"], [], { atEnd: true }),
    ],
    ["accepts a patch in a here-document", `<<'EOF'\n${update("-old")}\nEOF`, changed(["old"], [])],
    [
      "reads a new file",
      patch("*** Add File: n.txt", "+a", "+b"),
      [{ kind: "add", path: "n.txt", contents: "a\nb\n" }],
    ],
    [
      "reads a renamed file",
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
    ["an empty patch", patch()],
    ["a here-document with another end", `<<EOF\n${update("-old")}\nEOX`],
    ["a missing end marker", "*** Begin Patch\n*** Delete File: a"],
    ["an update without a change", update()],
    ["a second change without a marker", update("-a", "*** End of File", "-b")],
    ["a marker without a change after it", update("@@")],
    ["new lines that only line numbers place", update("@@ -1,0 +2 @@", "+new")],
    ["an end of the file without a line before it", update("@@", "*** End of File")],
    ["an empty line between two files", patch("*** Delete File: a", "", "*** Delete File: b")],
    ["an unknown header", patch("*** Rename File: a")],
  ])("refuses %s", (_name, text) => expect(() => parsePatch(text)).toThrow())
})

describe("apply_patch", () => {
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
      "applies changes in order, each below the previous one",
      "x\n1\nx\n2\n",
      update("-x", "+y", "@@ 1", "-x", "+z"),
      "y\n1\nz\n2\n",
    ],
    ["keeps Windows line endings", "a\r\nb\r\n", update(" a", "+n"), "a\r\nn\r\nb\r\n"],
    ["keeps a last line without a line break", "a\nb", update("-b", "+c"), "a\nc"],
    ["appends new lines without context", "a\n", update("+b"), "a\nb\n"],
    [
      "changes the last match if the patch names the end of the file",
      "x\na\nx\n",
      update("-x", "+y", "*** End of File"),
      "x\na\ny\n",
    ],
    ["ignores an empty line at the end of the patch", "a\nb\n", update("-a", "+c", ""), "c\nb\n"],
  ])("%s", async (_name, before, text, after) => {
    put("a.txt", before)
    await apply(text)
    expect(get("a.txt")).toBe(after)
  })

  test.each([
    ["by a line above it", "a\nx\nb\nx\n", update("@@ b", "-x", "+y"), "a\nx\nb\ny\n"],
    [
      "by a line above the previous change",
      "f\n1\nx\nx\n",
      update("@@ f", "-1", "@@ f", " x", "-x"),
      "f\nx\n",
    ],
    ["by the change after it", "x\n1\nx\n2\n", update("-x", "+y", "@@", "-1"), "y\nx\n2\n"],
    ["if it is only context", "x\n1\nx\n", update(" x", "@@", "-1"), "x\nx\n"],
  ])("finds one of several matches %s", async (_name, before, text, after) => {
    put("a.txt", before)
    await apply(text)
    expect(get("a.txt")).toBe(after)
  })

  test.each([
    ["without a line above it", "x\n1\nx\n", update("-x", "+y")],
    ["with only line numbers", "x\n1\nx\n", update("@@ -3 +3 @@", "-x", "+y")],
    ["if the line above it is ambiguous, too", "f\nx\nf\nx\n", update("@@ f", "-x", "+y")],
  ])("refuses an ambiguous change %s", async (_name, before, text) => {
    put("a.txt", before)
    await expect(apply(text)).rejects.toThrow(/several places .* lines \d, \d/)
    expect(get("a.txt")).toBe(before)
  })

  test("replaces a file that is deleted and added again only if it was read", async () => {
    put("a.txt", "old\r\n")
    const input = patch("*** Delete File: a.txt", "*** Add File: a.txt", "+new")
    const context = toolContext(cwd)
    expect(() => applyPatch.check!({ input }, context)).toThrow("read all of it and")
    await expect(applyPatch.run({ input }, context)).rejects.toThrow("read all of it and")
    expect(get("a.txt")).toBe("old\r\n")
    const result = await applyPatch.run({ input }, { ...context, knownVersion: versionOf })
    expect(result).toMatchObject({ details: { modified: 1, added: 0, before: { "a.txt": "old\r\n" } } })
    expect(get("a.txt")).toBe("new\r\n")
  })

  test("keeps the mode of a renamed file", async () => {
    put("a.txt", "x\n")
    chmodSync(join(cwd, "a.txt"), 0o755)
    await apply(update("*** Move to: b.txt", "-x", "+y"))
    expect(existsSync(join(cwd, "a.txt"))).toBe(false)
    expect(get("b.txt")).toBe("y\n")
    expect(statSync(join(cwd, "b.txt")).mode & 0o777).toBe(0o755)
  })

  test("deletes a file together with a link to it", async () => {
    put("a.txt", "a\n")
    symlinkSync("a.txt", join(cwd, "link.txt"))
    await apply(patch("*** Delete File: a.txt", "*** Delete File: link.txt"))
    expect(readdirSync(cwd)).toEqual([])
  })

  test("deletes nothing if a colleague replaces the folder on the way", async () => {
    mkdirSync(join(cwd, "shared"))
    for (const name of ["a", "b"]) put(`shared/${name}`, name)
    let calls = 0
    const mayChange = () => {
      if (++calls === 2) {
        renameSync(join(cwd, "shared"), join(cwd, "moved"))
        symlinkSync(tmpdir(), join(cwd, "shared"))
      }
      return calls < 2
    }
    const input = patch("*** Delete File: shared/a", "*** Delete File: shared/b")
    const error = /shared\/b has just been replaced by somebody else/
    await expect(applyPatch.run({ input }, { ...toolContext(cwd), mayChange })).rejects.toThrow(error)
    expect(readdirSync(join(cwd, "moved")).sort()).toEqual(["a", "b"])
  })

  test("names the path of a file that a colleague deletes on the way", async () => {
    put("a.txt", "a")
    const mayChange = () => {
      rmSync(join(cwd, "a.txt"))
      return true
    }
    const input = patch("*** Delete File: a.txt")
    const error = { path: join(cwd, "a.txt") }
    await expect(applyPatch.run({ input }, { ...toolContext(cwd), mayChange })).rejects.toMatchObject(error)
  })

  test.each([
    ["a missing passage", ["*** Update File: a.txt", "-nowhere"]],
    ["a new file that exists", ["*** Add File: a.txt", "+b"]],
    ["a missing file", ["*** Delete File: none.txt"]],
  ])("changes no file if one change is wrong: %s", async (_name, wrong) => {
    put("a.txt", "a\n")
    await expect(apply(patch("*** Add File: new.txt", "+n", ...wrong))).rejects.toThrow()
    expect(readdirSync(cwd)).toEqual(["a.txt"])
    expect(get("a.txt")).toBe("a\n")
  })

  test("names all changes that don't fit", async () => {
    put("a.txt", "a\n")
    const input = patch("*** Update File: a.txt", "-nowhere", "*** Delete File: none.txt")
    await expect(apply(input)).rejects.toThrow(/a\.txt does not contain.*none\.txt does not exist/s)
  })
})
