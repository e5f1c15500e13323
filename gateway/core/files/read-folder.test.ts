import { mkdtempSync, readdirSync, writeFileSync } from "node:fs"
import { readdir } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { readFolder, readFolderSync } from "./read-folder.ts"

vi.mock("node:fs", { spy: true })
vi.mock("node:fs/promises", { spy: true })

test("a file that a colleague deletes meanwhile hides no other", async () => {
  const folder = mkdtempSync(join(tmpdir(), "folder-"))
  writeFileSync(join(folder, "a.txt"), "")
  const vanished = new Error("ENOENT: no such file or directory, lstat 'deleted.tmp'")
  const names = ["deleted.tmp", "a.txt"] as never
  vi.mocked(readdir).mockRejectedValueOnce(vanished).mockResolvedValueOnce(names)
  vi.mocked(readdirSync)
    .mockImplementationOnce(() => {
      throw vanished
    })
    .mockReturnValueOnce(names)
  for (const entries of [await readFolder(folder), readFolderSync(folder)])
    expect(entries.map(({ name }) => name)).toEqual(["a.txt"])
})
