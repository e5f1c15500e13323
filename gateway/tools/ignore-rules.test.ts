import { spawnSync } from "node:child_process"
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { isIgnored, rulesOf } from "./ignore-rules.ts"

test("in somebody else's folder, a .gitignore that is a pipe or huge has no rules, and blocks nothing", () => {
  const folder = mkdtempSync(join(tmpdir(), "ignore-"))
  const file = join(folder, ".gitignore")
  writeFileSync(file, "*.log\n")
  expect(isIgnored(join(folder, "a.log"), false, rulesOf(folder))).toBe(true)
  truncateSync(file, 1e9)
  expect(rulesOf(folder)).toEqual([])
  rmSync(file)
  spawnSync("mkfifo", [file])
  expect(rulesOf(folder)).toEqual([])
  rmSync(folder, { recursive: true })
})
