import { execFileSync } from "node:child_process"
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs"
import { open, rename, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import type { HostService } from "../../../common/host-api.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { createKnowledgeHostService } from "./knowledge-service.ts"
import { saveInPlace } from "./save-text.ts"

vi.mock("node:fs/promises", { spy: true })
const requireResponsiveDrive = vi.hoisted(() => vi.fn())
vi.mock("../../core/files/network-drives.ts", () => ({ requireResponsiveDrive }))

const home = temporaryHome()
let notes: string
let vault: HostService<"knowledge">

/** Creates the service anew, as a start of the application does. */
async function start(): Promise<void> {
  vault = createKnowledgeHostService()
  await vault.vault()
}

function put(path: string, text = path): void {
  mkdirSync(dirname(join(notes, path)), { recursive: true })
  writeFileSync(join(notes, path), text)
}

const textOf = (path: string) => readFileSync(join(notes, path), "utf8")

beforeEach(async () => {
  notes = home.path(".brantlix/knowledge")
  await start()
})

test.each([
  ["ideas/plan", "ideas/plan.md", "本地知识库/ideas/plan.md"],
  ["本地知识库/ideas/plan.md", "ideas/plan.md", "本地知识库/ideas/plan.md"],
  [" /a\\b:c ", "a/bc.md", "本地知识库/a/bc.md"],
  ["x/../y", "y.md", "本地知识库/x/../y.md"],
  ["folder/", "folder/untitled.md", "本地知识库/folder/untitled.md"],
  ["本地知识库", "本地知识库.md", "本地知识库/本地知识库.md"],
  ["云端知识库", "云端知识库.md", "本地知识库/云端知识库.md"],
])("the path %j refers to the note %s", async (path, file, relPath) => {
  const written = await vault.write({ relPath: path, content: "text" })
  expect(written).toEqual({ success: true, root: notes, relPath, absPath: join(notes, file) })
  expect(textOf(file)).toBe("text")
  expect(await vault.read({ relPath: path })).toMatchObject({ relPath, content: "text", size: 4 })
})

test.each([
  [" ", "invalidPath"],
  ["../secret", "outsideVault"],
  ["本地知识库/../../brantlix.json", "outsideVault"],
  ["云端知识库/a", "cloudKnowledgeUnsupported"],
  ["本地知识库/云端知识库/a", "cloudKnowledgeUnsupported"],
])("every action rejects the path %j", async (relPath, code) => {
  await expect(vault.read({ relPath })).rejects.toThrow(code)
  await expect(vault.write({ relPath, content: "" })).rejects.toThrow(code)
  await expect(vault.delete({ relPath })).rejects.toThrow(code)
})

test("a file whose name the application wouldn't choose can be read and deleted as it is listed", async () => {
  put("What now?.md")
  const [local] = (await vault.tree()).entries
  const { relPath } = local!.children![0]!
  expect(await vault.read({ relPath })).toMatchObject({ relPath, content: "What now?.md" })
  await vault.delete({ relPath })
  expect(existsSync(join(notes, "What now?.md"))).toBe(false)
})

function fakeTrashCommand(script: string): void {
  home.write("bin/gio", `#!/bin/sh\n${script}\n`)
  chmodSync(home.path("bin/gio"), 0o755)
  vi.stubEnv("PATH", `${home.path("bin")}:${process.env.PATH}`)
}

test("a deleted note is moved to the desktop's trash", async () => {
  fakeTrashCommand('test "$1 $2" = "trash --" && mv "$3" "$HOME/trashed"')
  put("-a b.md", "text")
  await vault.delete({ relPath: "-a b" })
  expect(home.read("trashed")).toBe("text")
  await expect(vault.delete({ relPath: "-a b" })).rejects.toThrow("ENOENT")
})

test("a note on a disk without a trash is moved to the home folder's, with its original path", async () => {
  fakeTrashCommand("exit 1")
  vi.stubEnv("XDG_DATA_HOME", undefined)
  const trash = (half: string) => home.path(".local/share/Trash", half)
  for (const text of ["one", "two"]) {
    put("50% ü.md", text)
    await vault.delete({ relPath: "50% ü" })
    expect(existsSync(join(notes, "50% ü.md"))).toBe(false)
  }
  const names = readdirSync(trash("files"))
  expect(names.map(name => readFileSync(join(trash("files"), name), "utf8")).toSorted()).toEqual([
    "one",
    "two",
  ])
  const info = readFileSync(join(trash("info"), `${names[0]}.trashinfo`), "utf8")
  expect(info).toMatch(/^\[Trash Info]\nPath=\/.*\/50%25%20%C3%BC\.md\nDeletionDate=[\d-]{10}T[\d:]{8}\n$/)

  rmSync(trash("files"), { recursive: true })
  writeFileSync(trash("files"), "no folder")
  put("kept.md")
  await expect(vault.delete({ relPath: "kept" })).rejects.toThrow("EEXIST")
  expect(textOf("kept.md")).toBe("kept.md")
})

test("only notes that aren't UTF-8 are read-only", async () => {
  put("gap.md", "a gap: \ufffd")
  writeFileSync(join(notes, "other.md"), Buffer.from("ü", "latin1"))
  expect(await vault.read({ relPath: "gap" })).toMatchObject({ content: "a gap: \ufffd", readOnly: false })
  expect(await vault.read({ relPath: "other" })).toMatchObject({ content: "ü", readOnly: true })
  expect((await vault.search({ query: "ü" })).results).toMatchObject([{ title: "other" }])
})

test("saving a note keeps its creation time, and fails if the text is too large", async () => {
  put("a.md", "old")
  const { birthtimeMs } = statSync(join(notes, "a.md"))
  await vault.write({ relPath: "a", content: "new" })
  expect(textOf("a.md")).toBe("new")
  expect(statSync(join(notes, "a.md")).birthtimeMs).toBe(birthtimeMs)
  await expect(vault.write({ relPath: "a", content: "x".repeat(2 ** 21 + 1) })).rejects.toThrow("tooLarge")
  expect(textOf("a.md")).toBe("new")
})

test("a note gets its new text even if the disk is full by then, or the drive has a fault", async () => {
  put("a.md", "old")
  vi.mocked(writeFile).mockImplementation(async (file, text) => {
    if (typeof file === "string") return writeFileSync(file, text as string)
    throw new Error("EIO")
  })
  await vault.write({ relPath: "a", content: "new" })
  vi.mocked(writeFile).mockReset()
  expect(textOf("a.md")).toBe("new")
})

test("a note that a full disk has cut off is completed at the next start if its copy is on another disk", async () => {
  put("a.md", "old")
  vi.mocked(writeFile).mockImplementation(async (file, text) => {
    if (typeof file === "string") return writeFileSync(file, text as string)
    put("a.md", "ne")
    throw new Error("ENOSPC")
  })
  vi.mocked(rename).mockImplementation(async (from, to) => {
    if (!String(from).endsWith(".new")) throw new Error("EXDEV")
    renameSync(from, to)
  })
  await expect(vault.write({ relPath: "a", content: "new" })).rejects.toThrow("ENOSPC")
  vi.mocked(writeFile).mockReset()
  vi.mocked(rename).mockReset()
  await start()
  expect(textOf("a.md")).toBe("new")
})

test("a note can be saved in GNOME's network folders, which open no file without emptying it", async () => {
  put("a.md", "old")
  renameSync(notes, home.path("network"))
  symlinkSync(home.path("network"), notes)
  vi.mocked(open).mockRejectedValueOnce(Object.assign(new Error(), { code: "ENOTSUP" }))
  await vault.write({ relPath: "a", content: "new" })
  expect(textOf("a.md")).toBe("new")
})

test("an interrupted save is completed at the next start, unless the note was changed since", async () => {
  const saved = { "cut.md": "old and new", "before.md": "new", "made.md": "new", "later.md": "new" }
  for (const [path, text] of Object.entries(saved)) put(`.saving-1/${path}`, text)
  put(".saving-1/.half.md.tmp", "ne")
  put("cut.md", "old a")
  put("before.md", "old")
  put("later.md", "of another program")
  const now = Date.now() / 1000
  utimesSync(join(notes, "before.md"), now, now - 60)
  for (const path of ["cut.md", "later.md"]) utimesSync(join(notes, path), now, now + 60)
  await start()
  const texts = ["cut.md", "before.md", "made.md", "later.md"].map(textOf)
  expect(texts).toEqual(["old and new", "new", "new", "of another program"])
  expect(readdirSync(notes).toSorted()).toEqual([".layout-2", "before.md", "cut.md", "later.md", "made.md"])
})

test("a stranger's vault neither writes files outside of it at the start, nor gets any from there", async () => {
  const own = home.path("own")
  mkdirSync(own)
  writeFileSync(join(own, "a.md"), "own")
  rmSync(notes, { recursive: true })
  put(".saving-1/folder/b.md", "theirs")
  put(".saving-1/c.md", "theirs")
  symlinkSync(own, join(notes, ".saving-1/inner"))
  symlinkSync(own, join(notes, "folder"))
  symlinkSync(join(own, "a.md"), join(notes, "c.md"))
  for (const name of [".saving-2", "本地知识库"]) symlinkSync(own, join(notes, name))
  mkdirSync(home.path(".brantlix/skills"))
  symlinkSync(own, home.path(".brantlix/skills/obsidian-skills"))
  await start()
  expect(readdirSync(own)).toEqual(["a.md"])
  expect(readFileSync(join(own, "a.md"), "utf8")).toBe("own")
  expect(readdirSync(notes).toSorted()).toEqual([".layout-2", ".saving-2", "c.md", "folder"])
})

test("a stranger's vault with named pipes opens, and the interrupted save of a note in it is completed", async () => {
  mkdirSync(home.path("synchronised"))
  rmSync(notes, { recursive: true })
  symlinkSync(home.path("synchronised"), notes)
  put(".saving-1/pipe.md", "theirs")
  put(".saving-2/file/a.md", "theirs")
  put(".saving-3/own.md", "new")
  put("file")
  execFileSync("mkfifo", [join(notes, "pipe.md")])
  await start()
  expect(textOf("own.md")).toBe("new")
})

test("a vault opens even if its old folders can't be moved away", async () => {
  rmSync(join(notes, ".layout-2"))
  put("云端知识库/a.md")
  home.write(".brantlix/knowledge-old", "no folder")
  await start()
  expect(textOf("云端知识库/a.md")).toBe("云端知识库/a.md")
})

test("a vault in which nothing can be written opens", async () => {
  put("a.md")
  rmSync(join(notes, ".layout-2"))
  // Unlike a folder without write permission, this also stops root.
  rmSync(`${notes}.layout-2`)
  mkdirSync(`${notes}.layout-2`)
  await start()
  expect(textOf("a.md")).toBe("a.md")
})

test.each(["a.md", "folder"])("no note is where a link leads that replaced %s", async name => {
  const isFile = name.endsWith(".md")
  home.write(isFile ? "elsewhere" : "elsewhere/a.md", "private")
  symlinkSync(home.path("elsewhere"), join(notes, name))
  const relPath = isFile ? name : `${name}/a.md`
  await expect(vault.read({ relPath })).rejects.toThrow("outsideVault")
  await expect(vault.write({ relPath, content: "new" })).rejects.toThrow("outsideVault")
  // A colleague can also replace it while the copy of the new text is being stored.
  await expect(saveInPlace(notes, join(notes, relPath), "new")).rejects.toThrow("outsideVault")
  if (!isFile) {
    await expect(vault.delete({ relPath })).rejects.toThrow("outsideVault")
    const capture = { title: "b", category: name, content: "new" }
    await expect(vault.ingest(capture)).rejects.toThrow("outsideVault")
    expect(readdirSync(home.path("elsewhere"))).toEqual(["a.md"])
  }
  expect(textOf(relPath)).toBe("private")
})

test("a save overwrites no file behind a link that replaces the note's folder during a drive's fault", async () => {
  put("folder/a.md", "old")
  home.write("elsewhere/a.md", "private")
  vi.mocked(writeFile).mockImplementation(async (file, text) => {
    if (typeof file === "string") return writeFileSync(file, text as string)
    renameSync(join(notes, "folder"), join(notes, "away"))
    symlinkSync(home.path("elsewhere"), join(notes, "folder"))
    throw new Error("EIO")
  })
  await expect(vault.write({ relPath: "folder/a", content: "new" })).rejects.toThrow("EIO")
  vi.mocked(writeFile).mockReset()
  expect(home.read("elsewhere/a.md")).toBe("private")
})

test("a save overwrites no file of the user's if a colleague replaces the temporary folder with a link", async () => {
  home.write("Documents/thesis.md", "my own")
  vi.mocked(writeFile).mockImplementationOnce(async (path, text) => {
    const folder = readdirSync(notes).find(name => name.startsWith(".saving-"))!
    renameSync(join(notes, folder), join(notes, ".away"))
    symlinkSync(home.path("Documents"), join(notes, folder))
    writeFileSync(path as string, text as string)
  })
  await vault.write({ relPath: "thesis", content: "new" })
  expect([home.read("Documents/thesis.md"), textOf("thesis.md")]).toEqual(["my own", "new"])
})

test("saving a note that a colleague has replaced by a named pipe fails at once", async () => {
  execFileSync("mkfifo", [join(notes, "a.md")])
  await expect(vault.write({ relPath: "a.md", content: "new" })).rejects.toThrow("ENXIO")
})

test("a captured note never overwrites another", async () => {
  const capture = (title: string, category?: string) => vault.ingest({ title, category, content: " text " })
  expect((await capture("Weekly  meeting ")).relPath).toBe("本地知识库/未分类/Weekly-meeting.md")
  expect(textOf("未分类/Weekly-meeting.md")).toBe("# Weekly  meeting\n\ntext\n")
  const places = await Promise.all([
    capture("Weekly meeting"),
    capture("Weekly meeting"),
    capture("会".repeat(100)),
  ])
  expect(places.map(({ relPath }) => relPath.slice("本地知识库/未分类/".length)).toSorted()).toEqual([
    "Weekly-meeting-2.md",
    "Weekly-meeting-3.md",
    `${"会".repeat(78)}.md`,
  ])
  // A file whose name begins with a dot would be hidden.
  expect((await capture(".NET", "本地知识库/a/b")).relPath).toBe("本地知识库/a/b/NET.md")
  await vault.ingest({ title: "Own", content: "# Own\n\ntext" })
  expect(textOf("未分类/Own.md")).toBe("# Own\n\ntext\n")
  await expect(capture("A", "../x")).rejects.toThrow("outsideVault")
  await expect(capture(" ")).rejects.toThrow("invalidTitle")
  await expect(vault.ingest({ title: "A", content: " " })).rejects.toThrow("invalidContent")
  await vault.ingest({ title: "Long", content: "x".repeat(2 ** 21) })
  await expect(vault.read({ relPath: "未分类/Long" })).rejects.toThrow("invalidNote")
})

test("the tree lists notes and folders, newest first", async () => {
  for (const path of ["b/c.md", "a.MD", "app.js", "picture.png", ".hidden/d.md", "本地知识库/e.md"]) put(path)
  put("1/2/3/4/5/6/7/8/9.md")
  const { entries } = await vault.tree()
  type Entry = (typeof entries)[number]
  const pathsOf = (entry: Entry): string[] => [entry.relPath, ...(entry.children ?? []).flatMap(pathsOf)]
  expect(entries.flatMap(pathsOf).toSorted()).toEqual(
    [
      "",
      "/1",
      "/1/2",
      "/1/2/3",
      "/1/2/3/4",
      "/1/2/3/4/5",
      "/1/2/3/4/5/6",
      "/1/2/3/4/5/6/7",
      "/1/2/3/4/5/6/7/8",
    ]
      .concat(["/a.MD", "/b", "/b/c.md"])
      .map(path => `本地知识库${path}`)
      .concat("云端知识库")
      .toSorted(),
  )
  const times = entries[0]!.children!.map(({ ctime }) => ctime)
  expect(times).toEqual(times.toSorted((a, b) => b - a))
})

test("several queries are searched at once, each with its own results", async () => {
  put(
    "Move.md",
    `---\ntitle: "Office move"\n---\n# Other\n${"word ".repeat(50)}We leave MILL Lane. ${"end ".repeat(50)}`,
  )
  put("搬家/计划.md", "# 搬家计划\n十二月")
  put("long.md", "mill".padEnd(2 ** 21 + 1))
  put("Küche.md".normalize("NFD"), "# From a Mac")
  expect((await vault.search({ query: "Küche" })).results).toHaveLength(1)
  const { results } = await vault.searchAll({ queries: ["mill lane", "搬家", "nothing", "move"] })
  expect(results.map(found => found.map(({ title }) => title))).toEqual([
    ["Office move"],
    ["搬家计划"],
    [],
    ["Office move"],
  ])
  expect(results[0]![0]!.excerpt).toMatch(/^.{60}MILL Lane.{120}$/)
  expect(results[3]![0]!.excerpt).toBe(`# Other ${"word ".repeat(50)}`.slice(0, 180))
  // All paths begin with "本地知识库", which doesn't count.
  expect((await vault.searchAll({ queries: ["知识"] })).results).toEqual([[]])
  for (let number = 0; number < 60; number++) put(`many/${number}.md`)
  expect((await vault.search({ query: " " })).results).toHaveLength(50)
})

test("the old layout is migrated once, and no file is lost", async () => {
  rmSync(home.path(".brantlix"), { recursive: true })
  put("本地知识库/01-Projects/a.md", "a")
  put("本地知识库/b.md", "moved")
  put("本地知识库/.obsidian/app.json", "{}")
  put("b.md", "old")
  put("云端知识库/c.md", "c")
  await start()
  expect(textOf("Projects/a.md")).toBe("a")
  expect(textOf("b.md")).toBe("old")
  expect(existsSync(join(notes, "本地知识库"))).toBe(false)
  const old = home.path(".brantlix/knowledge-old")
  expect(readFileSync(join(old, "本地知识库/.obsidian/app.json"), "utf8")).toBe("{}")
  expect(readFileSync(join(old, "云端知识库/c.md"), "utf8")).toBe("c")
  expect((await vault.search({ query: "moved" })).results[0]!.relPath).toMatch(/^本地知识库\/b-\d{13}\.md$/)

  put("24-12-plan.md")
  put("云端知识库/d.md")
  for (let count = 0; count < 3; count++) await start()
  expect(textOf("24-12-plan.md")).toBe("24-12-plan.md")
  expect(existsSync(join(notes, "云端知识库/d.md"))).toBe(true)
})

test("the folders of another program's vault aren't renamed when it replaces the notes", async () => {
  rmSync(notes, { recursive: true })
  put("10-19 Finance/tax.md")
  await start()
  expect(textOf("10-19 Finance/tax.md")).toBe("10-19 Finance/tax.md")
})

test("another program's vault isn't changed if it was linked before the first start", async () => {
  rmSync(home.path(".brantlix"), { recursive: true })
  mkdirSync(home.path("Notes/10-19 Finance"), { recursive: true })
  mkdirSync(home.path(".brantlix"))
  symlinkSync(home.path("Notes"), notes)
  await start()
  expect(existsSync(home.path("Notes/10-19 Finance"))).toBe(true)
})

test("reading notes fails if their drive has become unresponsive", async () => {
  requireResponsiveDrive.mockRejectedValueOnce(new Error("does not answer"))
  await expect(vault.tree()).rejects.toThrow("does not answer")
  expect(requireResponsiveDrive).toHaveBeenLastCalledWith(notes)
  await vault.tree()
})

test("notes that come with a skill are added, and don't replace the user's own", async () => {
  const skill = home.path(".brantlix/skills/obsidian-skills")
  mkdirSync(skill, { recursive: true })
  for (const name of ["a.md", "b.md", "c.txt"]) writeFileSync(join(skill, name), "of the skill")
  writeFileSync(join(skill, "huge.md"), "")
  truncateSync(join(skill, "huge.md"), 3 * 1024 * 1024)
  put("a.md", "my own")
  await start()
  expect([textOf("a.md"), textOf("b.md")]).toEqual(["my own", "of the skill"])
  expect(readdirSync(notes).toSorted()).toEqual([".layout-2", "a.md", "b.md"])
})
