import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { isInside } from "./paths.ts"

const root = mkdtempSync(join(tmpdir(), "paths-"))
const folder = join(root, "work")
mkdirSync(join(folder, "sub"), { recursive: true })
mkdirSync(join(root, "work-other"))
symlinkSync(join(root, "work-other"), join(folder, "out"))
symlinkSync(join(folder, "sub"), join(folder, "in"))
symlinkSync("../work-other/not-yet.txt", join(folder, "dangling"))
afterAll(() => rmSync(root, { recursive: true }))

test.each([
  [".", true],
  ["new/folder/a.txt", true],
  ["..name", true],
  ["in/a.txt", true],
  ["../work-other/a.txt", false],
  ["..", false],
  ["out/a.txt", false],
  ["out/new/folder/a.txt", false],
  ["dangling", false],
])("%s lies inside: %s", (path, inside) => {
  expect(isInside(folder, join(folder, path))).toBe(inside)
})
