import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from "node:fs"
import { readdir } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, test, vi } from "vitest"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { isOnNetworkDrive } from "../../core/files/network-drives.ts"
import { readFileTree } from "./file-tree.ts"

vi.mock("node:fs/promises", { spy: true })
vi.mock("../../core/files/network-drives.ts", { spy: true })

function folderWith(...files: string[]) {
  const folder = mkdtempSync(join(tmpdir(), "tree-"))
  for (const file of files) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), "x")
  }
  return folder
}

const pathsIn = ({ relPath, children = [] }: FileTreeNode): string[] => [
  relPath,
  ...children.flatMap(pathsIn),
]

test("the file tree lists folders first, and omits hidden files, symlinks and packages", async () => {
  const folder = folderWith(
    "b.txt",
    "a.txt",
    "src/x.ts",
    "node_modules/a.js",
    ".git/a",
    ".github/ci.yml",
    ".env",
  )
  symlinkSync("/", join(folder, "link"))
  const { root, truncated } = await readFileTree(folder, {})
  expect(pathsIn(root)).toEqual(["", "src", "src/x.ts", "a.txt", "b.txt"])
  expect(root.children?.[1]).toMatchObject({
    name: "a.txt",
    isDir: false,
    size: 1,
    mtime: expect.any(Number),
  })
  expect(truncated).toBe(false)
  const all = await readFileTree(folder, { includeHidden: true })
  expect(pathsIn(all.root)).toEqual([
    "",
    ".github",
    ".github/ci.yml",
    "src",
    "src/x.ts",
    ".env",
    "a.txt",
    "b.txt",
  ])
})

test("the file tree stops at its limits for depth and number of files", async () => {
  const deep = folderWith(`${"d/".repeat(14)}a.txt`)
  expect(pathsIn((await readFileTree(deep, { maxDepth: 20 })).root)).toHaveLength(13)
  expect(pathsIn((await readFileTree(deep, { maxDepth: Number.NaN })).root)).toHaveLength(7)
  const { root, truncated } = await readFileTree(folderWith("a", "b"), { maxNodes: 0 })
  expect([root.children?.length, truncated]).toEqual([1, true])
  expect((await readFileTree(folderWith("a", "b"), { maxNodes: 2 })).truncated).toBe(false)
})

test("on a network drive, a file that a colleague deletes meanwhile hides no other", async () => {
  vi.mocked(isOnNetworkDrive).mockReturnValueOnce(true)
  vi.mocked(readdir).mockResolvedValueOnce(["deleted.tmp", ".env", "a.txt", "src"] as never)
  const { root } = await readFileTree(folderWith(".env", "a.txt", "src/x.ts"), {})
  expect(pathsIn(root)).toEqual(["", "src", "src/x.ts", "a.txt"])
})
