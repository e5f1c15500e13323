import { expect, test } from "vitest"
import { diffSource } from "./diff-source.ts"
import { buildPreviewFile } from "./open-modes.ts"
import type { PreviewFile } from "./preview-file.ts"

const cases: [what: string, record: Partial<PreviewFile>, original?: string | null, modified?: string][] = [
  [
    "passages",
    {
      edits: [
        { old: "a\r\nb", new: "c" },
        { old: "d", new: "" },
      ],
      fullContent: "x",
    },
    "a\nb\n\nd",
    "c\n\n",
  ],
  [
    "empty passages, then the whole file",
    { edits: [{ old: "", new: "" }], fullContent: "x", action: "created" },
    null,
    "x",
  ],
  [
    "a known text before",
    { fullContent: "b\r\n", baseline: { status: "ok", content: "\uFEFFa\r\n" } },
    "a\n",
    "b\n",
  ],
  ["a new file", { fullContent: "b", baseline: { status: "missing" }, action: "modified" }, null, "b"],
  ["a new file without more", { fullContent: "", action: "created" }, null, ""],
  ["an unknown text before", { fullContent: "b", action: "modified" }],
  ["nothing", { action: "created" }],
]

test.each(cases)("%s", (_what, record, original, modified) => {
  const expected = modified === undefined ? undefined : { original, modified }
  expect(diffSource({ ...buildPreviewFile("/a.ts"), ...record })).toEqual(expected)
})
