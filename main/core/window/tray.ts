import { app, Menu, Tray } from "#shell"
import type { MenuItemOptions, Tray as TrayIcon } from "../../../shell/types.ts"
import { forwardToRenderer } from "../host-api/page-events.ts"
import { resolveMenuLanguage } from "./app-menu.ts"
import { loadIcon } from "./load-icon.ts"
import { focusMainWindow, getMainWindow } from "./main-window.ts"
import { type TrayLabels, trayLabels } from "./tray-labels.ts"

let tray: TrayIcon | undefined
let startUpdateCheck: (() => void) | undefined

export async function createTray(checkForUpdates?: () => void, platform = process.platform): Promise<void> {
  const icon = await loadIcon(iconName(platform), "icon.png")
  if (!icon) throw new Error("There is no icon for the tray")
  if (platform === "darwin") icon.setTemplateImage(true)

  startUpdateCheck = checkForUpdates
  tray = new Tray(icon)
  tray.setToolTip("Tessro - AI Assistant")
  tray.on("click", () => {
    const window = getMainWindow()
    if (window?.isVisible()) window.hide()
    else focusMainWindow()
  })
  tray.on("double-click", focusMainWindow)
  await buildTrayMenu()
}

/** Replaces the tray's menu. Without a language, the stored setting applies. */
export async function buildTrayMenu(language?: string): Promise<void> {
  const labels = trayLabels[await resolveMenuLanguage(language)]
  tray?.setContextMenu(Menu.buildFromTemplate(trayMenuTemplate(labels)))
}

function iconName(platform: NodeJS.Platform): string {
  if (platform === "win32") return "icon.ico"
  return platform === "darwin" ? "tray-icon-Template.png" : "32x32.png"
}

function trayMenuTemplate(labels: TrayLabels): MenuItemOptions[] {
  const openAt = (route: string) => () => {
    focusMainWindow()
    forwardToRenderer("navigate", route)
  }
  return [
    { label: labels.show, click: focusMainWindow },
    { type: "separator" },
    { label: labels.gatewayStatus, enabled: false },
    { label: `  ${labels.running}`, type: "checkbox", checked: true, enabled: false },
    { type: "separator" },
    {
      label: labels.quickActions,
      submenu: [
        { label: labels.openChat, click: openAt("/") },
        { label: labels.openSettings, click: openAt("/settings") },
      ],
    },
    { type: "separator" },
    {
      label: labels.checkForUpdates,
      enabled: startUpdateCheck !== undefined,
      click() {
        openAt("/settings/updates")()
        startUpdateCheck?.()
      },
    },
    { type: "separator" },
    { label: labels.quit, click: () => app.quit() },
  ]
}
