import { app, ipcMain } from "#shell"
import type { MessageBoxOptions, OpenDialogOptions } from "../../../common/host/dialog.ts"
import type { SettingsKey } from "../../../common/host/settings.ts"
import { openExternalLink } from "../external-links.ts"
import { logger } from "../logger.ts"
import type { CallHost } from "./call-host.ts"

type Handler = (...values: never[]) => unknown

/** The handlers by channel. They get their arguments one by one. `legacyInvokeChannels` says who may call them. */
const handlersByChannel = (callHost: CallHost): Record<string, Handler> => ({
  "gateway:status": () => callHost("gateway", "status"),

  async "brantlix:status"() {
    const status = await callHost("brantlix", "status")
    logger.info("brantlix:status IPC called", status)
    return status
  },
  "brantlix:getSkillsDir": () => callHost("brantlix", "getSkillsDir"),
  "brantlix:getCliCommand": () => callHost("brantlix", "getCliCommand"),

  // The bridge's own `openExternal` uses this channel, too. The caller never learns of a failure.
  "shell:openExternal": async (url: string) => void (await openExternalLink(url)),
  "shell:showItemInFolder": (path: string) => callHost("shell", "showItemInFolder", { path }),
  "shell:openPath": (path: string) => callHost("shell", "openPath", { path }),

  "dialog:open": (options: OpenDialogOptions) => callHost("dialog", "open", options),
  "dialog:message": (options: MessageBoxOptions) => callHost("dialog", "message", options),

  "app:version": () => app.getVersion(),
  "app:name": () => app.getName(),
  "app:platform": () => process.platform,

  "settings:get": (key: SettingsKey) => callHost("settings", "get", { key }),
  "settings:getAll": () => callHost("settings", "getAll"),
  "settings:set": (key: SettingsKey, value: unknown) => callHost("settings", "set", { key, value }),
  async "settings:setMany"(patch: object = {}) {
    await callHost("settings", "setMany", { patch })
    return { success: true }
  },
  "settings:reset": () => callHost("settings", "reset"),

  "window:minimize": () => callHost("window", "minimize"),
  "window:maximize": () => callHost("window", "maximize"),
  "window:close": () => callHost("window", "close"),
  "window:isMaximized": () => callHost("window", "isMaximized"),
  "window:syncTrafficLightPosition"(sidebarCollapsed: unknown) {
    if (typeof sidebarCollapsed === "boolean")
      return callHost("window", "syncTrafficLightPosition", { sidebarCollapsed })
  },

  "update:status": () => callHost("updates", "status"),
  "update:version": () => callHost("updates", "version"),
  async "update:check"() {
    const response = await callHost("updates", "check")
    return response.success ? response : { ...response, error: `Error: ${response.error}` }
  },
  "update:download": () => callHost("updates", "download"),
  "update:install": () => callHost("updates", "install"),
  "update:setChannel": (channel: string) => callHost("updates", "setChannel", { channel }),
  "update:setAutoDownload": (enable: boolean) => callHost("updates", "setAutoDownload", { enable }),
  "update:cancelAutoInstall": () => callHost("updates", "cancelAutoInstall"),
})

export function registerLegacyChannels(callHost: CallHost): void {
  for (const [channel, handler] of Object.entries(handlersByChannel(callHost)))
    ipcMain.handle(channel, (_event, ...values: never[]) => handler(...values))
}
