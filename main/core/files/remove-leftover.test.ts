import { execFile } from "node:child_process"
import { existsSync, mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { removeLeftover } from "./remove-leftover.ts"

vi.mock("node:child_process", async original => {
  const actual = await original<typeof import("node:child_process")>()
  return { ...actual, execFile: vi.fn(actual.execFile) }
})

test("a folder is removed even if a program that is just ending adds a file at first", async () => {
  const folder = mkdtempSync(join(tmpdir(), "leftover-"))
  vi.mocked(execFile).mockImplementationOnce(((...args: unknown[]) =>
    (args.at(-1) as (error: Error) => void)(new Error("Directory not empty"))) as never)
  await removeLeftover(folder)
  expect(existsSync(folder)).toBe(false)
})
