import { app } from "#shell"
import { Parts } from "../../feature.ts"
import { writeMenuEntry } from "../../features/desktop/menu-entry.ts"
import { logger } from "../logger.ts"
import { createQuitFlow } from "../shutdown/quit-flow.ts"
import { isAppQuitting } from "../shutdown/quitting.ts"
import { shutdownTasks } from "../shutdown/shutdown-tasks.ts"
import { stopEverything } from "../shutdown/stop-everything.ts"
import { quitOnUncaughtErrors } from "../shutdown/uncaught-errors.ts"
import { focusMainWindow, getMainWindow, showMainWindow } from "../window/main-window.ts"
import { endAfterFailedStart } from "./failed-start.ts"
import { initializeApp } from "./initialize-app.ts"
import type { LaunchSwitches } from "./launch-switches.ts"
import { startupSteps } from "./steps.ts"

/** Handles signals and the shell's events, and initialises the application once the shell is ready. */
export function startPrimaryInstance(switches: LaunchSwitches, ready: Promise<void>): void {
  const { testMode } = switches
  const parts = new Parts(switches)
  const quitOnSignal = (signal: NodeJS.Signals) => {
    logger.info(`Received ${signal}; requesting app quit`)
    app.quit()
  }
  // SIGHUP comes when the terminal is closed.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.once(signal, quitOnSignal)
  if (process.platform === "win32") app.setAppUserModelId("app.tessro.desktop")
  // Written while the window is being opened: the desktop looks for the entry when the window appears.
  if (process.platform === "linux" && !testMode) writeMenuEntry()

  app.on("second-instance", event => {
    if (isAppQuitting()) {
      logger.info("Second Tessro instance detected; it takes over when this one has ended")
      event.preventDefault()
      return
    }
    logger.info("Second Tessro instance detected; redirecting to the existing window")
    focusMainWindow()
  })
  app.on("window-all-closed", () => {
    if (process.platform !== "darwin" || testMode) app.quit()
  })
  app.on(
    "before-quit",
    createQuitFlow(
      () => {
        // The window closes first, since a hung gateway takes seconds to end.
        getMainWindow()?.close()
        return stopEverything(shutdownTasks(parts))
      },
      () => app.quit(),
    ),
  )
  quitOnUncaughtErrors(() => shutdownTasks(parts))

  ready
    .then(() => {
      app.on("activate", () => {
        if (getMainWindow()) focusMainWindow()
        else showMainWindow(switches).catch(error => logger.error("No window could be opened:", error))
      })
      return initializeApp(parts, startupSteps)
    })
    .catch(async error => {
      if (!logger.getLogFilePath()) logger.init()
      logger.error("Application initialization failed:", error)
      if (!getMainWindow()) await endAfterFailedStart(parts, error)
    })
}
