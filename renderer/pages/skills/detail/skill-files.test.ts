import { expect, test } from "vitest"
import type { DirEntry } from "../../../../common/host/files.ts"
import { fakeHost } from "../../../core/stores/testing/fake-host.ts"
import { scanSkillFiles } from "./skill-files.ts"

/** Returns a fake host with these files on its disk, listed in this order. */
function hostWith(root: string, files: string[], separator = "/") {
  const host = fakeHost()
  host.responses["files.listDir"] = ({ path }: { path: string }) => {
    const inside = path === root ? "" : path.slice(root.length + 1) + separator
    const names = files
      .filter(file => file.startsWith(inside))
      .map(file => file.slice(inside.length).split(separator))
    const entries = new Map<string, DirEntry>()
    for (const [name, ...below] of names) {
      const isDir = below.length > 0
      entries.set(name!, { name: name!, path: `${path}${separator}${name}`, isDir, size: 1 })
    }
    return entries.size ? { ok: true, entries: [...entries.values()] } : { ok: false, error: "notFound" }
  }
  return host
}

test("a skill's files are grouped by kind, with SKILL.md first", async () => {
  hostWith("/s", [
    "A.md",
    "SKILL.md",
    "README-zh",
    "hooks/scripts/pre.sh",
    "scripts/notes.md",
    "docs/assets/logo.md",
    "tool.py",
    "logo.png",
    "notes.xyz",
    ".env",
    "node_modules/x.js",
    ".git/y.md",
    "a/b/deep.md",
    "a/b/c/deeper.md",
  ])
  const groups = await scanSkillFiles("/s")
  const names = Object.values(groups).map(files => files.map(({ relativePath }) => relativePath))
  expect(names).toEqual([
    ["SKILL.md", "A.md", "a/b/deep.md", "README-zh"],
    ["scripts/notes.md", "tool.py"],
    ["hooks/scripts/pre.sh"],
    ["docs/assets/logo.md", "logo.png"],
    ["notes.xyz"],
  ])
})

test("relative paths on Windows are shown with slashes", async () => {
  hostWith("C:\\s", ["scripts\\run.ps1"], "\\")
  const { scripts } = await scanSkillFiles("C:\\s")
  expect(scripts).toMatchObject([{ relativePath: "scripts/run.ps1", filePath: "C:\\s\\scripts\\run.ps1" }])
})

test("at most 400 files of a skill are listed", async () => {
  const files = Array.from({ length: 500 }, (_, index) => `part-${index % 5}/${index}.md`)
  const { sent } = hostWith("/s", files)
  expect((await scanSkillFiles("/s")).docs).toHaveLength(400)
  expect(sent("files.listDir")).toHaveLength(5)
})

test("a folder that can't be read throws an error instead of being empty", async () => {
  hostWith("/s", [])
  await expect(scanSkillFiles("/s")).rejects.toThrow("notFound")
})
