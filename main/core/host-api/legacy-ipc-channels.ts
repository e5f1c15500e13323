import { app, ipcMain } from "#shell"
import type { MessageBoxOptions, OpenDialogOptions } from "../../../common/host/dialog.ts"
import type { SettingsKey } from "../../../common/host/settings.ts"
import { openExternalLink } from "../external-links.ts"
import { logger } from "../logger.ts"
import type { CallHost } from "./call-host.ts"

type Handler = (...values: never[]) => unknown

/** The handlers by channel. They get their arguments one by one. `legacyInvokeChannels` says who may call them. */
const channels = (ask: CallHost): Record<string, Handler> => ({
  "gateway:status": () => ask("gateway", "status"),

  async "brantlix:status"() {
    const status = await ask("brantlix", "status")
    logger.info("brantlix:status IPC called", status)
    return status
  },
  "brantlix:getSkillsDir": () => ask("brantlix", "getSkillsDir"),
  "brantlix:getCliCommand": () => ask("brantlix", "getCliCommand"),

  // The bridge's own `openExternal` uses this channel, too. The caller never learns of a failure.
  "shell:openExternal": async (url: string) => void (await openExternalLink(url)),
  "shell:showItemInFolder": (path: string) => ask("shell", "showItemInFolder", { path }),
  "shell:openPath": (path: string) => ask("shell", "openPath", { path }),

  "dialog:open": (options: OpenDialogOptions) => ask("dialog", "open", options),
  "dialog:message": (options: MessageBoxOptions) => ask("dialog", "message", options),

  "app:version": () => app.getVersion(),
  "app:name": () => app.getName(),
  "app:platform": () => process.platform,

  "settings:get": (key: SettingsKey) => ask("settings", "get", { key }),
  "settings:getAll": () => ask("settings", "getAll"),
  "settings:set": (key: SettingsKey, value: unknown) => ask("settings", "set", { key, value }),
  async "settings:setMany"(patch: object = {}) {
    await ask("settings", "setMany", { patch })
    return { success: true }
  },
  "settings:reset": () => ask("settings", "reset"),

  "window:minimize": () => ask("window", "minimize"),
  "window:maximize": () => ask("window", "maximize"),
  "window:close": () => ask("window", "close"),
  "window:isMaximized": () => ask("window", "isMaximized"),
  "window:syncTrafficLightPosition"(sidebarCollapsed: unknown) {
    if (typeof sidebarCollapsed === "boolean")
      return ask("window", "syncTrafficLightPosition", { sidebarCollapsed })
  },

  "update:status": () => ask("updates", "status"),
  "update:version": () => ask("updates", "version"),
  async "update:check"() {
    const answer = await ask("updates", "check")
    return answer.success ? answer : { ...answer, error: `Error: ${answer.error}` }
  },
  "update:download": () => ask("updates", "download"),
  "update:install": () => ask("updates", "install"),
  "update:setChannel": (channel: string) => ask("updates", "setChannel", { channel }),
  "update:setAutoDownload": (enable: boolean) => ask("updates", "setAutoDownload", { enable }),
  "update:cancelAutoInstall": () => ask("updates", "cancelAutoInstall"),
})

export function registerLegacyChannels(ask: CallHost): void {
  for (const [channel, answer] of Object.entries(channels(ask)))
    ipcMain.handle(channel, (_event, ...values: never[]) => answer(...values))
}
