import { app, Menu, Tray } from "#shell"
import type { MenuItemOptions, Tray as TrayIcon } from "../../shell/types.ts"
import { loadIcon } from "./icons.ts"
import { focusMainWindow, getMainWindow } from "./main-window.ts"
import { forwardToRenderer } from "./page-events.ts"

/** Kept here, or the icon would vanish with the memory that nobody refers to. */
let tray: TrayIcon | undefined

export async function createTray(checkForUpdates?: () => void, platform = process.platform): Promise<void> {
  const icon = await loadIcon(iconName(platform), "icon.png")
  if (!icon) throw new Error("There is no icon for the tray")
  if (platform === "darwin") icon.setTemplateImage(true)

  tray = new Tray(icon)
  tray.setToolTip("Tessro - AI Assistant")
  tray.setContextMenu(Menu.buildFromTemplate(trayMenuTemplate(checkForUpdates)))
  tray.on("click", () => {
    const window = getMainWindow()
    if (window?.isVisible()) window.hide()
    else focusMainWindow()
  })
  tray.on("double-click", focusMainWindow)
}

function iconName(platform: NodeJS.Platform): string {
  if (platform === "win32") return "icon.ico"
  return platform === "darwin" ? "tray-icon-Template.png" : "32x32.png"
}

function trayMenuTemplate(checkForUpdates?: () => void): MenuItemOptions[] {
  const openAt = (route: string) => () => {
    focusMainWindow()
    forwardToRenderer("navigate", route)
  }
  return [
    { label: "Show Tessro", click: focusMainWindow },
    { type: "separator" },
    { label: "Gateway Status", enabled: false },
    { label: "  Running", type: "checkbox", checked: true, enabled: false },
    { type: "separator" },
    {
      label: "Quick Actions",
      submenu: [
        { label: "Open Chat", click: openAt("/") },
        { label: "Open Settings", click: openAt("/settings") },
      ],
    },
    { type: "separator" },
    {
      label: "Check for Updates...",
      enabled: checkForUpdates !== undefined,
      click() {
        openAt("/settings")()
        checkForUpdates?.()
      },
    },
    { type: "separator" },
    { label: "Quit Tessro", click: () => app.quit() },
  ]
}
