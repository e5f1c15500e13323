import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { menuLabels } from "../../../common/menu-labels.ts"
import { app, BrowserWindow, Menu } from "../../../shell/fake-shell.ts"
import type { MenuItemOptions } from "../../../shell/types.ts"
import { buildAppMenu } from "./app-menu.ts"
import { type AppMenuContext, appMenuTemplate } from "./app-menu-template.ts"

beforeEach(() => {
  const userData = mkdtempSync(join(tmpdir(), "menu-"))
  writeFileSync(join(userData, "settings.json"), '{ "language": "pt" }')
  app.setPath("userData", userData)
})

const outline = (items: MenuItemOptions[]): string[] =>
  items.map(({ type, role, label, accelerator }) =>
    type === "separator" ? "-" : `${role ?? accelerator} ${label}`,
  )

function template(platform: NodeJS.Platform) {
  const context: AppMenuContext = {
    labels: menuLabels.en,
    appName: "Tessro",
    platform,
    navigate: vi.fn(),
    newChat: vi.fn(),
    openLink: vi.fn(),
  }
  return appMenuTemplate(context)
}

test("macOS has a menu of its own for the application", () => {
  expect(template("linux").map(menu => menu.label)).toEqual("File Edit View Navigate Window Help".split(" "))
  expect(outline(template("linux")[0]!.submenu!)).toEqual(["CmdOrCtrl+N New Chat", "-", "quit Quit Tessro"])
  expect(template("linux")[3]!.submenu!.at(-1)!.accelerator).toBe("Ctrl+,")
  expect(template("darwin")[0]!.label).toBe("Tessro")
  expect(outline(template("darwin")[1]!.submenu!).at(-1)).toBe("close Close")
})

test("the menu is in the given language, and in English if the stored one isn't supported", async () => {
  const firstLabels = () => [
    Menu.getApplicationMenu()!.items[0]!.label,
    Menu.getApplicationMenu()!.items[0]!.submenu![0]!.label,
  ]
  await buildAppMenu("ja_JP")
  expect(firstLabels()).toEqual(["ファイル", "新しいチャット"])
  await buildAppMenu()
  expect(firstLabels()).toEqual(["File", "New Chat"])
})

test("menu commands are sent to the focused window, and ignored without one", async () => {
  await buildAppMenu("en")
  const [file, , , navigate] = Menu.getApplicationMenu()!.items
  const choose = () => {
    file!.submenu![0]!.click!()
    navigate!.submenu![2]!.click!()
  }
  choose()
  const [first, second] = [new BrowserWindow(), new BrowserWindow()]
  second.focus()
  choose()
  expect(first.webContents.sent).toEqual([])
  expect(second.webContents.sent).toEqual([
    { channel: "new-chat", args: [] },
    { channel: "navigate", args: ["/channels"] },
  ])
})
