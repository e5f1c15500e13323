import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { editJsonFile } from "./edit-json-file.ts"

test("editJsonFile keeps what another program writes in the meantime", () => {
  const folder = mkdtempSync(join(tmpdir(), "edit-file-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", folder)
  const file = join(folder, "a.json")
  let isFirst = true
  editJsonFile(file, content => {
    if (isFirst) writeFileSync(file, '{"theirs":1}')
    isFirst = false
    return { ...content, ours: 1 }
  })
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual({ theirs: 1, ours: 1 })
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})
