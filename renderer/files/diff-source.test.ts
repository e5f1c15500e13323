import { expect, test } from "vitest"
import { diffSource } from "./diff-source.ts"
import { buildPreviewFile } from "./open-modes.ts"
import type { PreviewFile } from "./preview-file.ts"

const cases: [what: string, record: Partial<PreviewFile>, original?: string | null, modified?: string][] = [
  [
    "edited passages",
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
    "the whole file if the edits are empty",
    { edits: [{ old: "", new: "" }], fullContent: "x", action: "created" },
    null,
    "x",
  ],
  [
    "a write compared with the known text before",
    { fullContent: "b\r\n", baseline: { status: "ok", content: "\uFEFFa\r\n" } },
    "a\n",
    "b\n",
  ],
  [
    "a write where there was no file before",
    { fullContent: "b", baseline: { status: "missing" }, action: "modified" },
    null,
    "b",
  ],
  ["a created file without its state before", { fullContent: "", action: "created" }, null, ""],
  ["none if the text before is unknown", { fullContent: "b", action: "modified" }],
  ["none if the new text is unknown", { action: "created" }],
]

test.each(cases)("the diff of a changed file: %s", (_what, record, original, modified) => {
  const expected = modified === undefined ? undefined : { original, modified }
  expect(diffSource({ ...buildPreviewFile("/a.ts"), ...record })).toEqual(expected)
})
