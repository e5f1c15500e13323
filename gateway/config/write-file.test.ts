import { spawnSync } from "node:child_process"
import {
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
import { replaceFile } from "./write-file.ts"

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
