import { app, dialog } from "#shell"
import type { Parts } from "../../feature.ts"
import { logger } from "../logger.ts"
import { markAppQuitting } from "../shutdown/quitting.ts"
import { shutdownTasks } from "../shutdown/shutdown-tasks.ts"
import { stopEverything } from "../shutdown/stop-everything.ts"
import { messageOf } from "../text-of.ts"

/**
 * Shows the error and ends the application. Without a window, the user could neither see that something is wrong nor
 * quit.
 */
export async function endAfterFailedStart(parts: Parts, error: unknown): Promise<void> {
  // The message is the only window: closing it may quit the application before the end of this function.
  process.exitCode = 1
  const logFile = logger.getLogFilePath()
  const detail = messageOf(error) + (logFile ? `\n\nMore is in the log file: ${logFile}` : "")
  try {
    await dialog.showMessageBox({
      type: "error",
      title: "Tessro",
      message: "Tessro could not start",
      detail,
      buttons: ["Quit"],
    })
  } catch (dialogError) {
    logger.error("The failed start could not be shown:", dialogError)
    // A user who started the application by its icon sees no terminal.
    await dialog.showErrorBox("Tessro could not start", detail)
  }
  markAppQuitting()
  await stopEverything(shutdownTasks(parts))
  app.exit(1)
}
