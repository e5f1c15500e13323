import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { app } from "../../../shell/double.ts"
import { writeMenuEntry } from "./menu-entry.ts"

test("the menu gets one entry, and every window finds its name and icon", () => {
  const home = mkdtempSync(join(tmpdir(), "home-"))
  onTestFinished(() => rmSync(home, { recursive: true }))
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
      'Exec="/opt/100%% mine/tessro"',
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
