import { spawnSync } from "node:child_process"
import {
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { overwrite } from "./preserve-ownership.ts"
import { replaceFile } from "./write-file-atomic.ts"

test("a link that a colleague puts in the place of a file meanwhile changes none of the user's own", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const [file, own] = [join(root, "a.txt"), join(root, "own.txt")]
  for (const path of [file, own]) writeFileSync(path, "old", { mode: 0o600 })
  const link = (path: string) => {
    rmSync(path)
    symlinkSync(own, path)
  }
  const before = statSync(own)
  // Only root can give a file away. Other users write into the colleague's file instead.
  if (process.getuid?.() === 0) chownSync(file, 4710, 4711)
  const mayReplace = () => {
    link(`${file}.${process.pid}.tmp`)
    return true
  }
  replaceFile(file, "new", { mode: 0o664, mayReplace })
  link(file)
  expect(() => overwrite(file, "new")).toThrow("replaced by somebody else")
  expect(statSync(own)).toEqual(before)
  expect(readFileSync(own, "utf8")).toBe("old")
  rmSync(root, { recursive: true })
})

test("a link that waits beside a file leads no text out of its folder", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "work", "a.txt")
  mkdirSync(join(root, "work"))
  symlinkSync(join(root, "outside.txt"), `${file}.${process.pid}.tmp`)
  replaceFile(file, "new")
  expect(readFileSync(file, "utf8")).toBe("new")
  expect(existsSync(join(root, "outside.txt"))).toBe(false)
  rmSync(root, { recursive: true })
})

test("of a longer text nothing stays behind a new one in the same file", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "a.txt")
  writeFileSync(file, "a long old text")
  overwrite(file, "néw")
  expect(readFileSync(file, "utf8")).toBe("néw")
  rmSync(root, { recursive: true })
})

const hasAccessLists = spawnSync("setfacl", ["--version"]).status === 0

test.runIf(hasAccessLists)("a colleague who was let in by name is not locked out", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "a.txt")
  writeFileSync(file, "old")
  spawnSync("setfacl", ["-m", "u:4710:rw", file])
  replaceFile(file, "new", { mode: statSync(file).mode & 0o777 })
  expect(spawnSync("getfacl", ["-n", file], { encoding: "utf8" }).stdout).toContain("user:4710:rw-")
  expect(readFileSync(file, "utf8")).toBe("new")
  rmSync(root, { recursive: true })
})
