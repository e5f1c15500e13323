import { pathToOpen } from "../../chat/attachments/path-to-open.ts"
import { removeRedirectPage } from "../../core/redirect-page.ts"
import { buildAppMenu } from "../../core/window/app-menu.ts"
import type { Feature } from "../../feature.ts"
import { createDialogHostService } from "./dialog.ts"
import { applyLaunchAtStartup } from "./launch-at-startup.ts"
import { createLogsHostService } from "./logs.ts"
import { createSettingsHostService } from "./settings.ts"
import { createShellHostService } from "./shell.ts"
import { createWindowHostService } from "./window.ts"

/** The desktop around the page: its window, links, dialogs, settings and logs. */
export const desktop: Feature = {
  name: "desktop",
  host: parts => ({
    shell: createShellHostService(pathToOpen),
    dialog: createDialogHostService(),
    window: createWindowHostService(),
    settings: createSettingsHostService(parts),
    logs: createLogsHostService(),
  }),
  async start({ switches }) {
    // The page that redirects to the gateway is left over if the last run was killed.
    removeRedirectPage()
    if (!switches.testMode) await applyLaunchAtStartup()
  },
  stop: removeRedirectPage,
  async settingsChanged(changed) {
    if (Object.hasOwn(changed, "launchAtStartup")) await applyLaunchAtStartup()
    if (Object.hasOwn(changed, "language")) await showLanguage(changed.language)
  },
}

/** Shows the menus in a language. If it is undefined, the stored one applies. */
async function showLanguage(value: unknown) {
  const language = typeof value === "string" ? value : undefined
  await buildAppMenu(language)
  const { buildTrayMenu } = await import("../../core/window/tray.ts")
  await buildTrayMenu(language)
}
