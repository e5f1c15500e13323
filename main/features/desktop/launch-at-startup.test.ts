import { existsSync, mkdtempSync, readFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { launchCommand } from "./desktop-entry.ts"
import { setLaunchAtStartup } from "./launch-at-startup.ts"

test.each([
  [{ isPackaged: true, execPath: "/opt/My Apps/tessro", argv: ["x", "--flag"] }, '"/opt/My Apps/tessro"'],
  // KDE passes a line to a shell if it has a character such as "&" outside of quotes.
  [{ isPackaged: true, execPath: "/home/R&D/tessro", argv: ["x"] }, '"/home/R&D/tessro"'],
  [
    { isPackaged: false, execPath: "/bin/node", argv: ["node", "/a/run.mjs", "", "start"] },
    "/bin/node /a/run.mjs start",
  ],
  [
    { isPackaged: false, execPath: "/bin/node", argv: ["node", "$HOME", "it's"] },
    '/bin/node "\\$HOME" "it\'s"',
  ],
])("builds the autostart command for %o", (launched, command) => {
  expect(launchCommand(launched)).toBe(command)
})

test("on Linux, the autostart entry can be created, and removed even twice", async () => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue()
  const home = mkdtempSync(join(tmpdir(), "home-"))
  vi.spyOn(app, "getPath").mockReturnValue(home)
  const entry = join(home, ".config/autostart/tessro.desktop")
  await setLaunchAtStartup(true, "linux")
  expect(readFileSync(entry, "utf8")).toMatch(
    /^\[Desktop Entry\]\n[\s\S]+\nExec=\/.+\n[\s\S]+\nX-GNOME-Autostart-enabled=true\n$/,
  )
  await setLaunchAtStartup(false, "linux")
  await setLaunchAtStartup(false, "linux")
  expect(existsSync(entry)).toBe(false)
  expect(console.error).not.toHaveBeenCalled()
})
