import { join } from "node:path"
import { app } from "#shell"
import { pageServerVariable } from "../../../common/dev-server.ts"
import type { BrowserWindow } from "../../../shell/types.ts"
import type { LaunchSwitches } from "../startup/launch-switches.ts"

export const bridgeScriptPath = () => join(app.getAppPath(), "build", "preload.js")

/** Loads the built page, or that of the development server if an environment variable names one. */
export async function loadPage(window: BrowserWindow, switches: LaunchSwitches): Promise<void> {
  const query: Record<string, string> = switches.skipSetup ? { e2eSkipSetup: "1" } : {}
  const server = process.env[pageServerVariable]
  if (!server) return window.loadFile(join(app.getAppPath(), "build", "page", "index.html"), { query })

  const url = new URL(server)
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value)
  await window.loadURL(url.href)
  if (!switches.testMode) window.webContents.openDevTools()
}
