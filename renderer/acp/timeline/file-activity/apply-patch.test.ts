import { expect, test } from "vitest"
import { parseApplyPatch } from "./apply-patch.ts"

const patch = (...lines: string[]) => ["*** Begin Patch", ...lines, "*** End Patch"].join("\n")
const update = (...chunks: [oldText: string, newText: string][]) => ({
  kind: "update",
  path: "a.txt",
  chunks: chunks.map(([oldText, newText]) => ({ oldText, newText })),
})

test.each([
  [
    "the first chunk needs no @@ line",
    patch("*** Update File: a.txt", "-old", "+new"),
    [update(["old", "new"])],
  ],
  [
    "a patch in a heredoc",
    `<<'EOF'\r\n${patch("*** Delete File: a b.txt")}\r\nEOF`,
    [{ kind: "delete", path: "a b.txt" }],
  ],
  [
    "several files, one of them moved",
    patch(
      "*** Add File: n.txt",
      "+a",
      "+b",
      "*** Update File: a.txt",
      "*** Move to: b.txt",
      "@@ f()",
      " x",
      "+y",
    ),
    [
      { kind: "add", path: "n.txt", contents: "a\nb\n" },
      { ...update(["x", "x\ny"]), movePath: "b.txt" },
    ],
  ],
  [
    "a chunk at the end of the file, and one with a blank line",
    patch("*** Update File: a.txt", "", "@@", "-1", "+2", "*** End of File", "@@", "-old", "+new", ""),
    [update(["1", "2"], ["old\n", "new\n"])],
  ],
  ["an unterminated heredoc is invalid", `<<EOF\n${patch("*** Delete File: a.txt")}\nEOX`, undefined],
  [
    "a further chunk without an @@ line is invalid",
    patch("*** Update File: a.txt", "-1", "*** End of File", "-2"),
    undefined,
  ],
  ["an update without chunks is invalid", patch("*** Update File: a.txt"), undefined],
  ["an empty chunk is invalid", patch("*** Update File: a.txt", "@@"), undefined],
  [
    "a blank line after a deletion is invalid",
    patch("*** Delete File: a.txt", "", "*** Delete File: b.txt"),
    undefined,
  ],
  ["an empty patch is invalid", patch(), undefined],
])("parsing a patch: %s", (_, text, hunks) => {
  expect(parseApplyPatch(text)).toEqual(hunks)
})
