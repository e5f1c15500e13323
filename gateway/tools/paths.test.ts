import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { describeCall } from "./describe-call.ts"
import { isRealPathInside, resolvePath } from "./paths.ts"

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
])("whether %s is inside the folder: %s", (path, inside) => {
  expect(isRealPathInside(join(folder, path), folder)).toBe(inside)
})

test("resolvePath finds names that differ only in Unicode normalisation or the kind of spaces", () => {
  const photos = join(folder, "Gru\u0308ße")
  const screenshot = join(photos, "Screenshot at 9.41.12\u202fAM.png")
  mkdirSync(photos)
  writeFileSync(screenshot, "")
  expect(resolvePath("Gr\u00fcße/Screenshot at 9.41.12 AM.png", folder)).toBe(screenshot)
  expect(resolvePath("Gr\u00fcße/new.png", folder)).toBe(join(photos, "new.png"))
  expect(resolvePath("Gr\u00fcn/new.png", folder)).toBe(join(folder, "Gr\u00fcn", "new.png"))
  writeFileSync(screenshot.replace("\u202f", "\u00a0"), "")
  const usual = screenshot.replace("\u202f", " ")
  expect(resolvePath(usual, folder)).toBe(usual)
  // `describeCall` only uses the path as written. Looking at a drive that is gone would block all chats, even if only
  // an old one is shown.
  const call = { type: "toolCall" as const, id: "1", name: "list", arguments: { path: "Gr\u00fcße" } }
  expect(describeCall(call, folder).locations).toEqual([join(folder, "Gr\u00fcße")])
})

test.each([
  ['"a b.txt"', "/srv/a b.txt"],
  ["file:///srv/a%20b.txt", "/srv/a b.txt"],
  ["file:///a%2Fb", "/srv/file:/a%2Fb"],
  ["it's", "/srv/it's"],
  ["'a' or 'b'", "/srv/'a' or 'b'"],
])("resolvePath turns %s into %s", (path, expected) => expect(resolvePath(path, "/srv")).toBe(expected))
