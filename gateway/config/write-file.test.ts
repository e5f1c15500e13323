import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from "node:fs"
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
