import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { profileFolder } from "./profile-folder.ts"

test("a browser installed as a Snap gets a profile folder to which it can write", () => {
  const folder = mkdtempSync(join(tmpdir(), "snap-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const program = (name: string, text: string) => {
    writeFileSync(join(folder, name), text)
    return join(folder, name)
  }
  const link = join(folder, "chromium")
  symlinkSync(program("snap", "\x7fELF"), link)
  const script = program("chromium-browser", '#!/bin/sh\nexec /snap/bin/chromium "$@"\n')
  const ordinary = program("google-chrome", '#!/bin/sh\nexec /opt/google/chrome/chrome "$@"\n')

  const place = (path: string) => profileFolder(path, "/home/me/.config/tessro", "/home/me")
  expect([link, script, ordinary].map(place)).toEqual([
    "/home/me/snap/chromium/common/tessro",
    "/home/me/snap/chromium/common/tessro",
    "/home/me/.config/tessro/browser",
  ])
})
