import { expect, test, vi } from "vitest"
import * as double from "../../../shell/fake-shell.ts"
import { readLaunchSwitches } from "../startup/launch-switches.ts"
import { getMainWindow, showMainWindow } from "./main-window.ts"
import { buildTrayMenu, createTray } from "./tray.ts"

const icon = { ...double.nativeImage.createEmpty(), isEmpty: () => false }
const menus = vi.spyOn(double.Menu, "buildFromTemplate")

test("an item of the tray shows the hidden window, at the chosen page", async () => {
  vi.spyOn(double.nativeImage, "createFromPath").mockResolvedValue(icon)
  await createTray()
  const items = menus.mock.lastCall![0]
  const choose = (label: string) =>
    items.flatMap(item => [item, ...(item.submenu ?? [])]).find(item => item.label === label)!.click!()
  choose("Open Settings")

  await showMainWindow(readLaunchSwitches({}))
  const window = getMainWindow() as double.BrowserWindow
  window.hide()
  choose("Open Settings")
  expect(window.isFocused()).toBe(true)
  expect(window.webContents.sent).toEqual([{ channel: "navigate", args: ["/settings"] }])
  expect(items.find(item => item.label === "Check for Updates...")?.enabled).toBe(false)
})

test("the tray's menu is in the given language", async () => {
  await buildTrayMenu("ja")
  expect(menus.mock.lastCall![0].at(-1)!.label).toBe("Tessro を終了")
  await buildTrayMenu("en")
  expect(menus.mock.lastCall![0].at(-1)!.label).toBe("Quit Tessro")
})
