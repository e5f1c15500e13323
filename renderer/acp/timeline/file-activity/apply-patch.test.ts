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
    "the first passage needs no mark",
    patch("*** Update File: a.txt", "-old", "+new"),
    [update(["old", "new"])],
  ],
  [
    "a text in a shell's quotes",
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
    "a passage at the end of the file, and a blank line that belongs to one",
    patch("*** Update File: a.txt", "", "@@", "-1", "+2", "*** End of File", "@@", "-old", "+new", ""),
    [update(["1", "2"], ["old\n", "new\n"])],
  ],
  ["quotes that don't end", `<<EOF\n${patch("*** Delete File: a.txt")}\nEOX`, undefined],
  [
    "a further passage without a mark",
    patch("*** Update File: a.txt", "-1", "*** End of File", "-2"),
    undefined,
  ],
  ["no changes", patch("*** Update File: a.txt"), undefined],
  ["nothing after a mark", patch("*** Update File: a.txt", "@@"), undefined],
  ["a blank line after a deletion", patch("*** Delete File: a.txt", "", "*** Delete File: b.txt"), undefined],
  ["an empty patch", patch(), undefined],
])("%s", (_, text, hunks) => {
  expect(parseApplyPatch(text)).toEqual(hunks)
})
