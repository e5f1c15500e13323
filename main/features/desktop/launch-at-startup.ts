import { mkdir, rm, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { app } from "#shell"
import { logger } from "../../core/logger.ts"
import { getSetting } from "../../core/settings/settings-store.ts"
import { desktopEntry } from "./desktop-entry.ts"

/** Applies the setting to the system. A failure is only logged, and the setting keeps its value. */
export async function applyLaunchAtStartup(): Promise<void> {
  await setLaunchAtStartup(Boolean(await getSetting("launchAtStartup")))
}

export async function setLaunchAtStartup(enabled: boolean, platform = process.platform): Promise<void> {
  try {
    if (platform === "linux") await setAutostartEntry(enabled)
    else if (platform === "win32" || platform === "darwin") {
      app.setLoginItemSettings({ openAtLogin: enabled, openAsHidden: false })
      logger.info(`Launch-at-startup ${enabled ? "enabled" : "disabled"} via login items`)
    } else logger.warn(`Launch-at-startup unsupported on platform: ${platform}`)
  } catch (error) {
    logger.error(`Failed to apply launch-at-startup=${enabled}:`, error)
  }
}

async function setAutostartEntry(enabled: boolean): Promise<void> {
  const path = join(app.getPath("home"), ".config", "autostart", "tessro.desktop")
  if (!enabled) {
    await rm(path, { force: true })
    logger.info(`Launch-at-startup disabled and desktop entry removed: ${path}`)
    return
  }
  await mkdir(dirname(path), { recursive: true })
  const { isPackaged } = app
  const { execArgv, argv } = process
  const launched = { isPackaged, execPath: app.getPath("exe"), execArgv, argv }
  await writeFile(path, desktopEntry(launched, "X-GNOME-Autostart-enabled=true"))
  logger.info(`Launch-at-startup enabled via desktop entry: ${path}`)
}
