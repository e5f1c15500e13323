import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { writeMenuEntry } from "./menu-entry.ts"

function temporaryHome(): string {
  const home = mkdtempSync(join(tmpdir(), "home-"))
  onTestFinished(() => rmSync(home, { recursive: true }))
  return home
}

test("the desktop's menu has one visible entry, and one for the name and icon of each window class", () => {
  const home = temporaryHome()
  vi.spyOn(app, "getPath").mockImplementation(name => (name === "home" ? home : "/opt/100% mine/tessro"))
  vi.spyOn(app, "getResourcesPath").mockReturnValue("/opt/100% mine/versions/1.0.0")
  app.isPackaged = true
  onTestFinished(() => {
    app.isPackaged = false
  })

  writeMenuEntry({})
  const folder = join(home, ".local/share/applications")
  const [first, later] = ["first-class.desktop", "later-class.desktop"]
  expect(readdirSync(folder).sort()).toEqual([first, later])
  const lines = readFileSync(join(folder, first!), "utf8").trimEnd().split("\n")
  expect(lines).toEqual(
    expect.arrayContaining([
      "Name=Tessro",
      // GNOME's `gio launch` accepts exactly this line. With the path in the first place, it finds no program.
      String.raw`Exec=sh -c "exec \\"\\$0\\" \\"\\$@\\"" "/opt/100%% mine/tessro"`,
      "TryExec=/opt/100% mine/tessro",
      "Icon=/opt/100% mine/versions/1.0.0/resources/icons/icon.png",
      "StartupWMClass=later-class",
    ]),
  )
  expect(readFileSync(join(folder, later!), "utf8").trimEnd().split("\n")).toEqual([
    ...lines,
    "NoDisplay=true",
  ])
})

test("on KDE, rules map the window classes to the application's entry", async () => {
  const home = temporaryHome()
  vi.spyOn(app, "getPath").mockReturnValue(home)
  writeFileSync(join(home, "kwriteconfig5"), `#!/bin/sh\necho "$*" >>"$HOME/rules"\n`, { mode: 0o755 })

  writeMenuEntry({ HOME: home, PATH: home, KDE_SESSION_VERSION: "5" })
  const rule = (name: string) =>
    `--file taskmanagerrulesrc --group Mapping --key ${name} applications:first-class.desktop`
  const rules = () => readFileSync(join(home, "rules"), "utf8").trimEnd().split("\n").sort()
  await vi.waitFor(() => expect(rules()).toEqual([rule("first-class"), rule("later-class")]), 10_000)
})
