import { afterEach, beforeEach, expect, test } from "vitest"
import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"
import { installTestHost } from "../../dev/test-host.ts"
import { addFiles, clearCapture, useCaptureStore } from "./capture/capture-store.ts"
import { saveCapture } from "./capture/save-capture.ts"
import { changeText, createNote, deleteNote, saveNote, startEditing } from "./change-notes.ts"
import { notesNow, setNotes } from "./notes-store.ts"
import { loadTree, openNote } from "./open-notes.ts"
import { shownNames } from "./shown-names.ts"

let host: ReturnType<typeof installTestHost>
beforeEach(() => {
  host = installTestHost()
  setNotes({ selected: undefined, note: undefined, drafts: {} })
  clearCapture()
})
afterEach(() => host.remove())

const place = (relPath: string) => ({
  success: true as const,
  root: "/vault",
  relPath,
  absPath: `/vault/${relPath}`,
})
const read = (relPath: string, content: string) => ({
  ...place(relPath),
  content,
  readOnly: false,
  size: 1,
  mtime: 1,
})

test("a note that loads late doesn't replace the one opened after it", async () => {
  const opening = [openNote({ relPath: "a.md", ctime: 1 }), openNote({ relPath: "b.md", ctime: 2 })]
  const [first, second] = [await host.call("knowledge", "read"), await host.call("knowledge", "read")]
  await second.respond(read("b.md", "b"))
  await first.respond(read("a.md", "a"))
  expect(await Promise.all(opening)).toEqual([false, true])
  expect(notesNow()).toMatchObject({ selected: "b.md", note: { relPath: "b.md", content: "b", ctime: 2 } })
})

test("text typed while a note is being saved stays as a draft", async () => {
  host.always("knowledge", "read", ({ relPath }) => read(relPath, "old\r\n"))
  await openNote({ relPath: "a.md", ctime: 1 })
  const note = notesNow().note!
  startEditing(note)
  changeText(note, "new\n")
  const saving = saveNote(note)
  const write = await host.call("knowledge", "write")
  expect(write.payload.content).toBe("new\r\n")
  changeText(note, "newer\n")
  await openNote({ relPath: "b.md", ctime: 2 })
  await write.respond(place("a.md"))
  expect(await saving).toBe(true)
  expect(notesNow()).toMatchObject({
    note: { relPath: "b.md", content: "old\r\n" },
    drafts: { "a.md": { text: "newer\n", base: "new\r\n" } },
  })
})

test("a deleted note's unsaved text is moved to the trash as well", async () => {
  host.always("knowledge", "read", ({ relPath }) => read(relPath, "old"))
  await openNote({ relPath: "a.md", ctime: 1 })
  const note = notesNow().note!
  startEditing(note)
  changeText(note, "new")
  const calls: unknown[] = []
  host.always("knowledge", "delete", ({ relPath }) => {
    calls.push(`${relPath} goes`)
    return { success: true }
  })
  host.always("knowledge", "write", ({ relPath, content }) => {
    calls.push(content)
    return place(relPath)
  })
  await deleteNote(note)
  expect(calls).toEqual(["a.md goes", "new", "a.md goes"])
  expect(notesNow()).toMatchObject({ drafts: {}, note: undefined })
})

test("clicking twice creates only one note", async () => {
  host.always("knowledge", "read", ({ relPath }) => read(relPath, ""))
  let written = 0
  host.always("knowledge", "write", ({ relPath }) => {
    written++
    return place(relPath)
  })
  await Promise.all([createNote("new"), createNote("new")])
  expect(written).toBe(1)
  await createNote("new")
  expect(written).toBe(2)
})

test("a draft can still be opened if its note was removed elsewhere", async () => {
  const local = {
    name: "本地知识库",
    relPath: "本地知识库",
    absPath: "/vault",
    isDir: true,
    ctime: 1,
    mtime: 1,
  }
  host.always("knowledge", "tree", () => ({ success: true, root: "/vault", entries: [local] }))
  setNotes({ drafts: { "本地知识库/a.md": { text: "new", base: "old" }, "b.md": { text: "b", base: "b" } } })
  await loadTree()
  const [gone, ...others] = notesNow().entries![0]!.children!
  expect(others).toEqual([])
  const opening = openNote(gone!)
  const { fail } = await host.call("knowledge", "read")
  await fail("ENOENT: no such file")
  expect(await opening).toBe(true)
  expect(notesNow().note).toMatchObject({ relPath: "本地知识库/a.md", content: "old" })
})

const names = shownNames(new Map([["本地知识库", "Local"]]), new Map([["项目资料", "Projects"]]))
const folder = (name: string): KnowledgeEntry => ({
  name,
  relPath: "",
  absPath: "",
  isDir: true,
  ctime: 0,
  mtime: 0,
})
const listed = (...folders: string[]) => [{ ...folder("本地知识库"), children: folders.map(folder) }]

test.each([
  ["", "Plan", listed(), "项目资料"],
  ["/本地知识库/a/b/", "", listed(), "a/b"],
  ["Projects/2027", "", listed("项目资料"), "项目资料/2027"],
  ["Local\\Projects", "", listed("项目资料"), "项目资料"],
  ["Projects", "", listed("项目资料", "Projects"), "Projects"],
  ["../x", "", listed("项目资料"), "../x"],
])("a note with the category %j is saved in the matching folder", async (category, title, entries, path) => {
  const saving = saveCapture({ isOpen: true, title, category, text: "一个项目", files: [] }, names, entries)
  const { payload, respond } = await host.call("knowledge", "ingest")
  expect(payload.category).toBe(`本地知识库/${path}`)
  await respond(place("a.md"))
  expect(await saving).toBe("a.md")
})

test("captured files become sections, and binary or large files are only named", async () => {
  host.always("files", "readText", ({ path }) =>
    path === "/a.txt"
      ? { ok: true, content: " text\n", mimeType: "", size: 6, readOnly: false }
      : { ok: false, error: "binary" },
  )
  addFiles([{ file: new File([], "Report.v2.txt"), path: "/a.txt" }])
  expect(useCaptureStore.getState().title).toBe("Report.v2")
  addFiles([
    { file: new File(["12"], "b.pdf"), path: "/b.pdf" },
    { file: new File(["pasted "], "c.txt") },
    { file: new File(["\x89PNG\0"], "d.png") },
    { file: new File([new Uint8Array(3_000_000)], "e.txt") },
  ])
  const saving = saveCapture({ ...useCaptureStore.getState(), text: "Words " }, names)
  const { payload, respond } = await host.call("knowledge", "ingest")
  expect(payload.content.split("\n\n## ")).toEqual([
    "Words",
    "Report.v2.txt\n\ntext",
    "b.pdf\n\n- Size: 2 bytes\n\n> File could not be converted to Markdown text (binary).",
    "c.txt\n\npasted",
    "d.png\n\n- Size: 6 bytes\n\n> File could not be converted to Markdown text (binary).",
    "e.txt\n\n- Size: 3000000 bytes\n\n> File is larger than the current text conversion limit.",
  ])
  await respond(place("a.md"))
  await saving
})
