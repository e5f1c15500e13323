/** A small application on the real shell. The test that started it sends functions to run in here. */

import { join } from "node:path"
import { app, BrowserWindow, dialog, ipcMain, Menu } from "../shell/index.ts"

app.setPath("userData", process.env.TESSRO_USER_DATA_DIR!)
app.commandLine.appendSwitch("remote-debugging-port", "0")
if (!(await app.requestSingleInstanceLock())) process.exit(0)

ipcMain.handle("host:invoke", (_event, value: unknown) => value)
await app.whenReady()

const window = new BrowserWindow({ width: 1200, height: 800, minWidth: 960, minHeight: 600, show: false })
const seen: unknown[] = []
const parts = { app, ipcMain, window, BrowserWindow, dialog, Menu, seen }
export type ShellParts = typeof parts

process.on("message", async ({ code, argument }: { code: string; argument: unknown }) => {
  try {
    process.send!({ value: await new Function(`return (${code})`)()(parts, argument) })
  } catch (error) {
    process.send!({ error: String(error) })
  }
})

window.once("ready-to-show", () => {
  window.show()
  process.send?.({ value: "ready" })
})
await window.loadFile(join(import.meta.dirname, "shell-page/index.html"), { query: { from: "test" } })
