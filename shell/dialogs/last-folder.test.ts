import { mkdtempSync, writeFileSync } from "node:fs"
import { homedir, tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { dialog } from "./index.ts"

const choose = vi.hoisted(() => vi.fn())
vi.mock("./desktop-dialog.ts", () => ({ showDesktopDialog: choose }))

test("a file dialog begins in the last folder, or in the home folder if that doesn't respond", async () => {
  const folder = mkdtempSync(join(tmpdir(), "last-"))
  const beginning = async () => {
    await dialog.showOpenDialog({})
    return choose.mock.lastCall![0].folder
  }
  choose.mockResolvedValue([folder])
  expect(await beginning()).toBe(homedir())
  expect(await beginning()).toBe(folder)
  // A `stat` that hangs, as on an unreachable drive.
  writeFileSync(join(folder, "stat"), "#!/bin/sh\nexec sleep 10\n", { mode: 0o755 })
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`)
  expect(await beginning()).toBe(homedir())
})
