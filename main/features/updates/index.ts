import { app, autoUpdater, dialog } from "#shell"
import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import { logger } from "../../core/logger.ts"
import { firstPaint } from "../../core/window/main-window.ts"
import type { Feature } from "../../feature.ts"

const load = () => import("./updates-service.ts")

/** Updates of Tessro itself. */
export const updates: Feature = {
  name: "updates",
  host: () => ({
    updates: {
      version() {
        // The request comes from the page, so the window, the page and the connection between them work in this
        // version.
        autoUpdater
          .confirmVersion()
          .catch(error => logger.error("[Updater] This version can't be made the current one:", error))
        return app.getVersion()
      },
      ...lazyActions(
        ["status", "check", "download", "install", "setChannel", "setAutoDownload", "cancelAutoInstall"],
        async () => (await load()).updatesHostService,
      ),
    },
  }),
  start() {
    const failed = autoUpdater.takeFailedVersion()
    if (failed)
      showFailure(failed).catch(error => logger.error("[Updater] Failed to show the message:", error))
  },
  stop: () => autoUpdater.stop(),
}

async function showFailure(version: string): Promise<void> {
  const message = `Tessro ${version} could not start. Tessro ${app.getVersion()} is running again.`
  logger.warn(`[Updater] ${message}`)
  await firstPaint
  await dialog.showMessageBox({ type: "warning", title: "Tessro", message })
}

/** Starts a check in the background. The page shows its result. */
export function checkForUpdates(): void {
  load()
    .then(({ appUpdater }) => appUpdater.checkForUpdates())
    .catch(() => {})
}
