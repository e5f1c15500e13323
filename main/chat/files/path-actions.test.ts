import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { ipcMain } from "../../../shell/fake-shell.ts"
import { registerLegacyFileChannels } from "./legacy-file-channels.ts"
import { createPathActions } from "./path-actions.ts"
import { writableRoots } from "./path-gate.ts"

const limit = 2 * 1024 * 1024
const actions = createPathActions({ writableRoots, noPath: "Invalid file path" })
let home: string
let own: string
let work: string

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "paths-"))
  vi.stubEnv("HOME", home)
  vi.stubEnv("BRANTLIX_STATE_DIR", "")
  own = join(home, ".brantlix", "note.md")
  work = join(home, "work", "a.txt")
  for (const [path, text] of [
    [own, "own"],
    [work, "work"],
  ] as const) {
    mkdirSync(join(path, ".."))
    writeFileSync(path, text)
  }
})

test("any file can be read, but only the application's own can be written", async () => {
  symlinkSync(work, join(home, ".brantlix", "link.txt"))
  expect(await actions.readText("~/.brantlix/note.md")).toEqual({
    ok: true,
    content: "own",
    mimeType: "text/markdown",
    size: 3,
    readOnly: false,
  })
  expect(await actions.writeText(own, "new")).toEqual({ ok: true })
  expect(readFileSync(own, "utf8")).toBe("new")
  for (const path of [work, join(home, ".brantlix", "link.txt")]) {
    expect(await actions.stat(path)).toMatchObject({ ok: true, readOnly: true, isFile: true })
    expect(await actions.writeText(path, "new")).toEqual({ ok: false, error: "readOnlyRoot" })
  }
  expect(readFileSync(work, "utf8")).toBe("work")
})

test("a file in the application's folder is writable through a symlink to it, and keeps its mode", async () => {
  const moved = mkdtempSync(join(tmpdir(), "paths-"))
  vi.stubEnv("HOME", moved)
  symlinkSync(join(home, ".brantlix"), join(moved, ".brantlix"))
  const script = join(moved, ".brantlix", "run.sh")
  writeFileSync(script, "", { mode: 0o750 })
  const { mode } = statSync(script)
  expect(await actions.writeText(script, "echo")).toEqual({ ok: true })
  expect(statSync(script).mode).toBe(mode)
})

test("a text that isn't UTF-8 is decoded correctly, and is read-only", async () => {
  writeFileSync(own, Buffer.from("Grüße", "latin1"))
  expect(await actions.readText(own)).toMatchObject({ ok: true, content: "Grüße", size: 5, readOnly: true })
  writeFileSync(own, Buffer.from("Grüße an Jör\u00c3", "utf8").subarray(0, -1))
  expect(await actions.readText(own)).toMatchObject({ content: "Grüße an Jör\uFFFD", readOnly: true })
  writeFileSync(own, Buffer.from([0xbc, 0xdb, 0xb8, 0xf1]))
  expect(await actions.readText(own)).toMatchObject({ ok: true, content: "价格", readOnly: true })
  writeFileSync(own, "Grüße")
  expect(await actions.readText(own)).toMatchObject({ ok: true, content: "Grüße", readOnly: false })
})

test("a file name with decomposed accents, as on macOS, is found by its composed form", async () => {
  writeFileSync(join(home, "Gru\u0308ße.txt"), "Hello")
  expect(await actions.readText(join(home, "Gr\u00fcße.txt"))).toMatchObject({ ok: true, content: "Hello" })
})

test("a file action that fails returns the reason", async () => {
  const make = (name: string, content: string | Buffer) => {
    writeFileSync(join(home, name), content)
    return join(home, name)
  }
  const atLimit = make("full.txt", "x".repeat(limit))
  const above = make("more.txt", "x".repeat(limit + 1))
  const binary = make("a.png", Buffer.from([137, 80, 0, 71]))
  expect(await actions.readText(atLimit)).toMatchObject({ ok: true, size: limit })
  expect(await actions.readText(above)).toEqual({ ok: false, error: "tooLarge", size: limit + 1 })
  expect(await actions.readText(binary)).toEqual({ ok: false, error: "binary", size: 4 })
  expect(await actions.readBinary(binary)).toMatchObject({ ok: true, mimeType: "image/png", size: 4 })
  expect(await actions.readBinary(binary, { maxBytes: 3 })).toEqual({ ok: false, error: "tooLarge", size: 4 })
  expect(await actions.readBinary(binary, { maxBytes: 0 })).toEqual({ ok: false, error: "tooLarge", size: 4 })

  const missing = join(home, ".brantlix", "missing")
  for (const [error, response] of [
    ["notFound", actions.readText(home)],
    ["notFound", actions.readText(missing)],
    ["notFound", actions.listDir(missing)],
    ["notFound", actions.writeText(missing, "")],
    ["notDirectory", actions.listTree(own)],
    ["invalidContent", actions.writeText(own, undefined)],
    ["tooLarge", actions.writeText(own, "ä".repeat(limit / 2 + 1))],
    ["Invalid file path", actions.stat(" ")],
  ] as const) {
    expect(await response).toEqual({ ok: false, error })
  }
  expect(existsSync(missing)).toBe(false)
})

test("a folder's list doesn't follow symlinks", async () => {
  symlinkSync(work, join(home, "link"))
  const response = await actions.listDir(home)
  const entries = response.ok
    ? response.entries.map(({ name, isDir, size }) => [name, isDir, size]).sort()
    : []
  expect(entries).toEqual([
    [".brantlix", true, 0],
    ["link", false, 0],
    ["work", true, 0],
  ])
})

test("the legacy channels take positional arguments", async () => {
  registerLegacyFileChannels()
  expect(await ipcMain.invoke("file:stat")).toEqual({ ok: false, error: "outsideSandbox" })
  expect(await ipcMain.invoke("file:writeText", own, "new")).toEqual({ ok: true })
  expect(await ipcMain.invoke("file:readBinary", own, { maxBytes: 1 })).toMatchObject({ error: "tooLarge" })
})
