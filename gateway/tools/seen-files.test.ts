import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { filesShownBy } from "./seen-files.ts"

test("a file that a command names without opening it isn't looked at: its drive may not answer", () => {
  const cwd = mkdtempSync(join(tmpdir(), "seen-"))
  writeFileSync(join(cwd, "a.txt"), "words")
  const shown = (command: string) => Object.keys(filesShownBy(command, cwd, "words")).length
  expect(["cat a.txt", "grep a.txt /proc/mounts"].map(shown)).toEqual([1, 0])
  rmSync(cwd, { recursive: true })
})
