import { app, autoUpdater } from "#shell"
import type { HostService } from "../../../common/host-api.ts"
import { messageOf } from "../../core/text-of.ts"
import { AppUpdater } from "./app-updater.ts"

export const appUpdater = new AppUpdater(app, autoUpdater)

const failure = (error: unknown) => ({ success: false, error: messageOf(error) }) as const

export const updatesHostService: Omit<HostService<"updates">, "version"> = {
  status: appUpdater.getStatus,
  async check() {
    try {
      await appUpdater.checkForUpdates()
      return { success: true, status: appUpdater.getStatus() }
    } catch (error) {
      return { ...failure(error), status: appUpdater.getStatus() }
    }
  },
  async download() {
    try {
      await appUpdater.downloadUpdate()
      return { success: true }
    } catch (error) {
      return failure(error)
    }
  },
  install() {
    try {
      appUpdater.quitAndInstall()
      return { success: true }
    } catch (error) {
      return { ...failure(error), status: appUpdater.getStatus() }
    }
  },
  /** Neither has an effect: see `UpdatesActions`. */
  setChannel: () => ({ success: true }),
  setAutoDownload: () => ({ success: true }),
  cancelAutoInstall() {
    appUpdater.cancelAutoInstall()
    return { success: true }
  },
}
