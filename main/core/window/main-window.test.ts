import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import type { BrowserWindow } from "../../../shell/fake-shell.ts"
import { readLaunchSwitches } from "../startup/launch-switches.ts"

let core: typeof import("./main-window.ts")
let quitting: typeof import("../shutdown/quitting.ts")
let double: typeof import("../../../shell/fake-shell.ts")

// Each test imports the modules again: they have only one window, and quitting can't be undone.
beforeEach(async () => {
  for (const level of ["debug", "warn"] as const) vi.spyOn(console, level).mockReturnValue()
  vi.resetModules()
  double = await import("../../../shell/fake-shell.ts")
  double.app.setPath("userData", mkdtempSync(join(tmpdir(), "window-")))
  core = await import("./main-window.ts")
  quitting = await import("../shutdown/quitting.ts")
})

async function openWindow(env = {}): Promise<BrowserWindow> {
  await core.showMainWindow(readLaunchSwitches(env))
  return core.getMainWindow() as BrowserWindow
}

test("closing only hides the window until the application quits", async () => {
  const window = await openWindow()
  expect(window.isVisible()).toBe(false)
  window.emit("ready-to-show")
  expect(window.isVisible()).toBe(true)
  window.close()
  expect([window.isDestroyed(), window.isVisible()]).toEqual([false, false])
  core.focusMainWindow()
  expect(window.isFocused()).toBe(true)

  quitting.markAppQuitting()
  window.close()
  expect(window.isDestroyed()).toBe(true)
  expect(core.getMainWindow()).toBeUndefined()
})

test("in test mode, closing the window destroys it", async () => {
  const window = await openWindow({ TESSRO_E2E: "1" })
  window.close()
  expect(core.getMainWindow()).toBeUndefined()
})

test("a second start before the window exists focuses it once it is ready", async () => {
  core.focusMainWindow()
  const window = await openWindow()
  window.minimize()
  window.emit("ready-to-show")
  expect([window.isMinimized(), window.isFocused()]).toEqual([false, true])
})

test("a page that fails to load is retried once", async () => {
  vi.spyOn(console, "error").mockReturnValue()
  const load = vi.spyOn(double.BrowserWindow.prototype, "loadFile")
  const onFailure = vi.fn()
  load.mockRejectedValueOnce(new Error("The browser was killed"))
  await core.showMainWindow(readLaunchSwitches({}), onFailure)
  await expect.poll(() => load.mock.calls.length).toBe(2)
  expect(onFailure).not.toHaveBeenCalled()

  load.mockRejectedValue(new Error("The browser doesn't start"))
  await core.showMainWindow(readLaunchSwitches({}), onFailure)
  await expect.poll(() => onFailure.mock.calls.length).toBe(1)
})

test("a page can't open a window, and web links open in the browser", async () => {
  const open = vi.spyOn(double.shell, "openExternal")
  const { webContents } = await openWindow()
  for (const url of ["https://example.org/", "file:///etc/passwd"]) {
    expect(webContents.openWindow({ url })).toEqual({ action: "deny" })
  }
  expect(open.mock.calls.flat()).toEqual(["https://example.org/"])
})
