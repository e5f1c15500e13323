import { app, BrowserWindow, Menu } from "#shell"
import type { UiLanguage } from "../../../common/app-settings.ts"
import { menuLabels } from "../../../common/menu-labels.ts"
import { resolveUiLanguage } from "../../../common/ui-language.ts"
import type { BrowserWindow as Window } from "../../../shell/types.ts"
import { openExternalLink } from "../external-links.ts"
import { sendToPage } from "../host-api/send-to-page.ts"
import { getSetting } from "../settings/settings-store.ts"
import { appMenuTemplate } from "./app-menu-template.ts"

/** Replaces the application menu. Without a language, the stored setting applies. */
export async function buildAppMenu(language?: string): Promise<void> {
  const menuLanguage = await resolveMenuLanguage(language)
  const template = appMenuTemplate({
    labels: menuLabels[menuLanguage],
    appName: app.getName(),
    platform: process.platform,
    navigate: route => sendToPage(getMenuTargetWindow(), "navigate", route),
    newChat: () => sendToPage(getMenuTargetWindow(), "new-chat"),
    openLink: url => void openExternalLink(url),
  })
  Menu.setApplicationMenu(Menu.buildFromTemplate(template), menuLanguage)
}

export async function resolveMenuLanguage(language?: string): Promise<UiLanguage> {
  if (language !== undefined) return resolveUiLanguage(language)
  try {
    return resolveUiLanguage(await getSetting("language"))
  } catch {
    return resolveUiLanguage(app.getLocale?.())
  }
}

function getMenuTargetWindow(): Window | undefined {
  return (
    BrowserWindow.getFocusedWindow() ?? BrowserWindow.getAllWindows().find(window => !window.isDestroyed())
  )
}
