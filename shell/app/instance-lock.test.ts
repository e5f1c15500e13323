import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { releaseInstanceLock, takeInstanceLock } from "./instance-lock.ts"

test("the application starts and ends even if its lock file is unusable", async () => {
  const folder = mkdtempSync(join(tmpdir(), "lock-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, "tessro.lock"), "no database ".repeat(100))
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  expect(await takeInstanceLock(folder, () => true)).toBe(true)
  expect(warn).toHaveBeenCalledOnce()
  expect(releaseInstanceLock).not.toThrow()
})
