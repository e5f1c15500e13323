import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { beforeEach, expect, test, vi } from "vitest"
import { updateJsonFile } from "../../gateway/config/json-files.ts"
import { writeFileAtomic, writeFileAtomicSync } from "./write-file-atomic.ts"

let folder: string
let path: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "write-"))
  path = join(folder, "file.json")
  vi.stubEnv("BRANTLIX_STATE_DIR", folder)
})

test("an error in replacing a file has its path, and leaves no temporary file", async () => {
  mkdirSync(join(path, "in-the-way"), { recursive: true })
  await expect(writeFileAtomic(path, "text")).rejects.toMatchObject({ path })
  expect(() => writeFileAtomicSync(path, "text")).toThrow(expect.objectContaining({ path }))
  expect(readdirSync(folder)).toEqual(["file.json"])
})

test("a file whose name has the maximum length can be written", async () => {
  const long = join(folder, "長".repeat(85))
  await writeFileAtomic(long, "text")
  expect(readFileSync(long, "utf8")).toBe("text")
})

test("no update is lost while the gateway updates the same file", async () => {
  writeFileSync(path, '{"ours":0,"theirs":0}')
  const other = spawn(process.execPath, ["--input-type=module", "-e", countInTheGateway, path])
  const ended = once(other, "exit")
  for (let count = 0; count < 200; ) {
    const update = updateJsonFile(path, ({ ours, ...rest }) => ({ ...rest, ours: Number(ours) + 1 }))
    // The update may give up, since the other process hardly ever pauses.
    await update.then(
      () => count++,
      () => {},
    )
  }
  expect(await ended).toEqual([0, null])
  expect(JSON.parse(readFileSync(path, "utf8"))).toEqual({ ours: 200, theirs: 200 })
})

test("a lock that is never released doesn't block a write", async () => {
  const lock = new DatabaseSync(join(folder, "write.lock"))
  lock.exec("BEGIN IMMEDIATE")
  await updateJsonFile(path, () => ({ written: true }))
  expect(readFileSync(path, "utf8")).toContain("written")
  lock.close()
})

const countInTheGateway = `
  import { editJsonFile } from "${new URL("../../../gateway/core/files/edit-json-file.ts", import.meta.url)}"
  const count = ({ theirs, ...rest }) => ({ ...rest, theirs: theirs + 1 })
  for (let times = 0; times < 200; times++) editJsonFile(process.argv[1], count)`
