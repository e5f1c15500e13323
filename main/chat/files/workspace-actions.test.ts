import { execFileSync } from "node:child_process"
import {
  linkSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import * as fs from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { createOpenWithService } from "../open-with/index.ts"
import { createWorkspaceActions } from "./workspace-actions.ts"
import { openWorkspaceFile } from "./workspace-sandbox.ts"

const files = createWorkspaceActions(createOpenWithService({ platform: "linux" }))
let home: string
let root: string

beforeEach(() => {
  home = realpathSync(mkdtempSync(join(tmpdir(), "workspace-")))
  vi.stubEnv("HOME", home)
  root = join(home, "root")
  mkdirSync(join(root, "sub"), { recursive: true })
  writeFileSync(join(root, "a.md"), "inside")
  writeFileSync(join(home, "secret.txt"), "outside")
  symlinkSync(home, join(root, "out"))
  symlinkSync("a.md", join(root, "link.txt"))
})

const read = async (relativePath: unknown, workspaceRoot: unknown = root) => {
  const response = await files.readWorkspaceText({ workspaceRoot, relativePath } as {
    workspaceRoot: string
    relativePath: string
  })
  return response.ok ? response.content : response.error
}

test("only files within the workspace can be read, whatever the path", async () => {
  execFileSync("mkfifo", [join(root, "pipe")])
  for (const [path, outcome] of [
    ["a.md", "inside"],
    ["link.txt", "inside"],
    ["~/root/a.md", "inside"],
    ["~/secret.txt", "outsideSandbox"],
    ["out/secret.txt", "outsideSandbox"],
    ["out/missing", "outsideSandbox"],
    ["sub/../a.md", "outsideSandbox"],
    ["sub\\..\\a.md", "outsideSandbox"],
    [join(root, "a.md"), "outsideSandbox"],
    ["C:\\a.md", "outsideSandbox"],
    ["", "outsideSandbox"],
    [7, "outsideSandbox"],
    ["sub/missing/a.md", "notFound"],
    ["a.md/b", "notDirectory"],
    ["sub", "notFound"],
    ["pipe", "notFound"],
  ] as const) {
    expect([path, await read(path)]).toEqual([path, outcome])
  }
  expect(await read("a.md", join(home, "missing"))).toBe("outsideSandbox")
})

test("resolving a workspace returns its real paths, or the reason why it is invalid", async () => {
  const context = async (workspaceRoot: string, executionCwd = workspaceRoot) =>
    files.resolveWorkspaceContext({ workspaceRoot, executionCwd })
  expect(await context("~/root", join(root, "out/root/sub"))).toEqual({
    ok: true,
    workspaceRoot: root,
    executionCwd: join(root, "sub"),
  })
  expect(await context(join(root, "sub"), root)).toEqual({ ok: false, error: "outsideSandbox" })
  expect(await context(join(root, "a.md"))).toEqual({ ok: false, error: "notDirectory" })
  expect(await context(join(home, "gone"))).toEqual({ ok: false, error: "notFound" })
  expect(await context(" ")).toEqual({ ok: false, error: "outsideSandbox" })
})

test("a file that is swapped while it is opened is not read", async () => {
  const target = join(root, "a.md")
  const swaps = {
    link: () => symlinkSync(join(home, "secret.txt"), target),
    file: () => linkSync(join(home, "secret.txt"), target),
  }
  for (const [name, swap] of Object.entries(swaps)) {
    const open: typeof fs.open = async (...how) => {
      rmSync(target)
      swap()
      const handle = await fs.open(...how)
      // The original is back before anything checks it.
      rmSync(target)
      writeFileSync(target, "inside")
      return handle
    }
    const opened = openWorkspaceFile({ workspaceRoot: root, relativePath: "a.md" }, { ...fs, open })
    await expect(opened, name).rejects.toThrow()
  }
})

test("a file outside the workspace is never read while a symlink to it comes and goes", async () => {
  const target = join(root, "a.md")
  symlinkSync(join(home, "secret.txt"), join(home, "bad"))
  const seen = new Set<string>()
  for (let round = 0; round < 100; round++) {
    const reading = read("a.md")
    // Swaps the file at a different moment of the reading each time.
    for (let wait = 0; wait < round % 8; wait++) await fs.stat(root)
    renameSync(target, join(home, "good"))
    renameSync(join(home, "bad"), target)
    seen.add(await reading)
    renameSync(target, join(home, "bad"))
    renameSync(join(home, "good"), target)
  }
  expect([...seen]).not.toContain("outside")
})

test("on Linux, choosing a program is unsupported, but the file is checked first", async () => {
  const ref = { workspaceRoot: root, relativePath: "a.md" }
  const folder = { workspaceRoot: root, relativePath: "sub" }
  expect(await files.listWorkspaceOpenHandlers(ref)).toEqual({ ok: true, platform: "linux", handlers: [] })
  expect(await files.openWorkspaceWith({ ref, handlerId: "x" })).toEqual({
    ok: false,
    error: "unsupportedPlatform",
  })
  expect(await files.openWorkspaceWith({ ref: folder, handlerId: "x" })).toEqual({
    ok: false,
    error: "notFile",
  })
  expect(await files.revealWorkspaceFile(folder)).toEqual({ ok: false, error: "notFile" })
})
