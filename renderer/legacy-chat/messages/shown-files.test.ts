import { expect, test } from "vitest"
import type { AttachedFile } from "../../chat-state/types.ts"
import { filesElsewhere, isSamePath } from "./deduplicate-files.ts"
import { filesOf, isUserVisible, mustExist } from "./shown-files.ts"

const file = (filePath: string, fields: Partial<AttachedFile> = {}): AttachedFile => ({
  fileName: filePath.split("/").at(-1)!,
  mimeType: "text/plain",
  fileSize: 0,
  preview: null,
  filePath,
  source: "tool-result",
  ...fields,
})

test("files that a text mentions are shown even if they aren't attached", () => {
  const files = filesOf([file("/a/b.md")], "See /a/b.md and /a/c.pdf.")
  expect(files.map(({ filePath, source }) => [filePath, source])).toEqual([
    ["/a/b.md", "tool-result"],
    ["/a/c.pdf", "message-ref"],
  ])
})

test.each<[AttachedFile, isUserVisible: boolean, mustExist: boolean]>([
  [file("/a.txt"), false, true],
  [file("/a.txt", { userVisible: true }), true, true],
  [file("/a.txt", { source: undefined }), true, false],
  [file("/a.md"), false, true],
  [file("/a.md", { source: "message-ref" }), true, true],
  [file("/a.XLSX"), true, true],
  [file("/a.png", { mimeType: "image/png", preview: "data:," }), true, false],
  [file("/home/u/.brantlix/skills/cats/run.py"), true, true],
  [file("/x", { mimeType: "application/x-directory" }), true, true],
])("knows whether to show the file %j, and whether it must exist", (file, isShown, isChecked) => {
  expect([isUserVisible(file), mustExist(file)]).toEqual([isShown, isChecked])
})

test("each file of a turn is shown at only one message", () => {
  const messages = ["/home/u/w/a.md", "/other/a.md", "/w/b.pdf", "/w/b.pdf"].map(path => ({
    role: "assistant",
    _attachedFiles: [file(path)],
  }))
  const shown = filesElsewhere(messages, ["~/w/a.md"]).map((elsewhere, index) =>
    messages[index]!._attachedFiles.filter(
      ({ filePath }) => !elsewhere.some(path => isSamePath(path, filePath!)),
    ),
  )
  expect(shown.map(files => files.length)).toEqual([0, 1, 0, 1])
})
