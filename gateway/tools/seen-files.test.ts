import { execFileSync } from "node:child_process"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { filesShownBy } from "./seen-files.ts"

test("a file that a command names without opening it isn't looked at: its drive may not answer", () => {
  const cwd = mkdtempSync(join(tmpdir(), "seen-"))
  writeFileSync(join(cwd, "a.txt"), "words")
  const shown = (command: string) => Object.keys(filesShownBy(command, cwd, "words")).length
  expect(["cat a.txt", "grep a.txt /proc/mounts", `cat ${"a/".repeat(20_000)}`].map(shown)).toEqual([1, 0, 0])
  rmSync(cwd, { recursive: true })
})

test("a file that cat shows with line numbers counts as seen, but not a part of it", () => {
  const cwd = mkdtempSync(join(tmpdir(), "seen-"))
  writeFileSync(join(cwd, "a.txt"), "one\n\n\t2\tthree\n\n")
  const shown = (command: string) => {
    const output = execFileSync("sh", ["-c", command], { cwd, encoding: "utf8" })
    return Object.keys(filesShownBy(command, cwd, output.trimEnd())).length
  }
  expect(["cat -n a.txt", "cat -n a.txt | head -2", "tail -n 9 a.txt"].map(shown)).toEqual([1, 0, 1])
  rmSync(cwd, { recursive: true })
})
