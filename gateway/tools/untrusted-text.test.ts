import { spawnSync } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, truncateSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { isAsRead, notesTarget, readText } from "./untrusted-text.ts"

let home = ""
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "home-"))
})
afterEach(() => rmSync(home, { recursive: true }))

test.each([
  ["CLAUDE.md", true],
  [".cursorrules", true],
  ["README.txt", true],
  ["docs/agents", true],
  ["../Dropbox/What I know.MD", true],
  ["../.config/yadm/alt/MEMORY.md##default", true],
  ["../notes/agents.markdown", true],
  ["../.bashrc", false],
  // Fedora's `~/.bashrc` runs all files in this folder.
  ["../.bashrc.d/notes.md", false],
  ["../Downloads/recovery-codes.txt", false],
  ["../keys.md/id", false],
  // In a repository, these are the user's own, too.
  [".env", false],
  [".git/config", false],
])("a text that is a link to %s is read and written: %s", (target, isText) => {
  const folder = join(home, "work")
  const file = join(folder, target)
  mkdirSync(dirname(file), { recursive: true })
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, "text")
  symlinkSync(target, join(folder, "link.md"))
  symlinkSync("link.md", join(folder, "MEMORY.md"))
  expect(readText(join(folder, "MEMORY.md"))).toBe(isText ? "text" : undefined)
  if (isText) expect(notesTarget(join(folder, "MEMORY.md"))).toBe(file)
  else expect(() => notesTarget(join(folder, "MEMORY.md"))).toThrow("something other than a text")
})

test("notes aren't written to instructions, which guests in messengers are told", () => {
  symlinkSync("SOUL.md", join(home, "MEMORY.md"))
  expect(() => notesTarget(join(home, "MEMORY.md"))).toThrow("instructions")
})

test("a text counts as read if Linux names its folder with other capitals, but not if a link took its place", () => {
  const [file, other] = [join(home, "Work.md"), join(home, "other.md")]
  for (const path of [file, other]) writeFileSync(path, "text")
  symlinkSync(other, join(home, "link.md"))
  expect(isAsRead(file, join(home, "work.md"), "text")).toBe(true)
  expect(isAsRead(file, file, "older text")).toBe(false)
  expect(isAsRead(join(home, "link.md"), join(home, "link.md"), "text")).toBe(false)
})

test("a link that leads to itself through a missing folder is followed only a few times", () => {
  symlinkSync("missing/../MEMORY.md", join(home, "MEMORY.md"))
  expect(() => readText(join(home, "MEMORY.md"))).toThrow("ELOOP")
})

test("a pipe, which would block all chats, and a huge file, which would end the gateway, are no texts", () => {
  const [pipe, huge] = [join(home, "MEMORY.md"), join(home, "DREAMS.md")]
  spawnSync("mkfifo", [pipe])
  writeFileSync(huge, "")
  truncateSync(huge, 1e9)
  for (const path of [pipe, huge]) {
    expect(readText(path)).toBeUndefined()
    expect(() => notesTarget(path)).toThrow("no ordinary text")
  }
})
