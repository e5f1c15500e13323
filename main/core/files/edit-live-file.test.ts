import {
  appendFileSync,
  chmodSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { editLiveFile } from "./edit-live-file.ts"

let folder: string
let path: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "live-file-"))
  path = join(folder, "file")
})

test("an edit keeps what the gateway appends meanwhile", async () => {
  writeFileSync(path, "1\n")
  let writes = 0
  await editLiveFile(path, text => {
    if (writes++ < 3) appendFileSync(path, "more\n")
    return text.replace("1", "2")
  })
  expect(readFileSync(path, "utf8")).toBe("2\nmore\nmore\nmore\n")
})

test("editing a file that changes all the time fails, and leaves no temporary file", async () => {
  writeFileSync(path, "1\n")
  const edit = editLiveFile(path, text => {
    appendFileSync(path, "more\n")
    return text.replace("1", "2")
  })
  await expect(edit).rejects.toThrow("keeps writing")
  expect(readFileSync(path, "utf8")).toBe(`1\n${"more\n".repeat(5)}`)
  expect(readdirSync(folder)).toEqual(["file"])
})

test("concurrent edits all take effect, and the file keeps its mode", async () => {
  writeFileSync(path, "0")
  chmodSync(path, 0o640)
  const mode = statSync(path).mode
  await Promise.all(Array.from({ length: 30 }, () => editLiveFile(path, text => `${Number(text) + 1}`)))
  expect(readFileSync(path, "utf8")).toBe("30")
  expect(statSync(path).mode).toBe(mode)
  await expect(editLiveFile(`${path}-missing`, text => text)).rejects.toThrow("ENOENT")
})
