import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { prepareProfile } from "./profile.ts"

test("only the passwords that the browser once saved are deleted from its profile", () => {
  const profile = mkdtempSync(join(tmpdir(), "profile-"))
  onTestFinished(() => rmSync(profile, { recursive: true }))
  const folder = join(profile, "Default")
  mkdirSync(join(folder, "Local Storage"), { recursive: true })
  for (const name of ["Login Data", "Login Data-journal", "Login Data For Account", "Web Data", "Cookies"]) {
    writeFileSync(join(folder, name), "")
  }
  prepareProfile(profile, false)
  expect(readdirSync(folder).sort()).toEqual(["Cookies", "Local Storage", "Preferences", "Web Data"])
})

test("the shell's preferences are merged into those that the browser has stored", () => {
  const profile = mkdtempSync(join(tmpdir(), "profile-"))
  onTestFinished(() => rmSync(profile, { recursive: true }))
  const file = join(profile, "Default/Preferences")
  mkdirSync(join(profile, "Default"))
  // An empty file, as a full disk leaves it.
  writeFileSync(file, "")
  prepareProfile(profile, false)
  const first = JSON.parse(readFileSync(file, "utf8"))
  expect(first).toMatchObject({ download: { prompt_for_download: true } })

  const place = (left: number, top: number, right: number, bottom: number) => ({
    app_window_placement: { "_text/html,": { left, top, right, bottom, maximized: false } },
  })
  expect(first.browser).toMatchObject(place(10, 10, 1290, 810))
  const noted = {
    zoom: 2,
    download: { folder: "/home/me" },
    browser: { theme: { id: 1 }, ...place(2000, 100, 3500, 1000) },
  }
  writeFileSync(file, JSON.stringify(noted))
  prepareProfile(profile, true)
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual({
    ...first,
    zoom: 2,
    download: { folder: "/home/me", prompt_for_download: true },
    // The window keeps its last position, and gets its first size.
    browser: { theme: { id: 1, color_scheme2: 2 }, ...place(2000, 100, 3280, 900) },
  })
})
