import { chmodSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { shell } from "./index.ts"
import { openWithDesktop } from "./open-with-desktop.ts"

const folder = mkdtempSync(join(tmpdir(), "opener-"))

function opener(script: string): string {
  const file = join(folder, "opener")
  writeFileSync(file, `#!/bin/sh\n${script}\n`)
  chmodSync(file, 0o755)
  return file
}

test("opening a file fails with a reason, and doesn't wait for the program's end", async () => {
  vi.stubEnv("NODE_COMPILE_CACHE", folder)
  await openWithDesktop("https://example.org/", opener('[ "$1$NODE_COMPILE_CACHE" = https://example.org/ ]'))
  const noProgram = openWithDesktop("/a.xyz", opener("exit 3"))
  await expect(noProgram).rejects.toThrow("/a.xyz could not be opened. No program for it was found.")
  await expect(openWithDesktop("/a.xyz", join(folder, "none"))).rejects.toThrow("installed?")

  vi.useFakeTimers({ toFake: ["setTimeout"] })
  const opened = openWithDesktop("/a.txt", opener("exec sleep 1"))
  vi.advanceTimersByTime(2000)
  await opened
  vi.useRealTimers()
})

test("a .desktop file isn't opened, but a folder or a URL with this extension is", async () => {
  const starter = join(folder, "report.desktop")
  writeFileSync(starter, "")
  expect(await shell.openPath(starter)).toContain("would start a program")

  const project = join(folder, "org.example.desktop")
  mkdirSync(project)
  for (const harmless of [project, "https://example.org/report.desktop"]) {
    await openWithDesktop(harmless, opener("exit 0"))
  }
})
