import { app, dialog } from "#shell"
import type { Parts } from "../../feature.ts"
import { logger } from "../logger.ts"
import { markAppQuitting } from "../shutdown/quitting.ts"
import { stopEverything } from "../shutdown/stop-everything.ts"
import { shutdownTasks } from "../shutdown/tasks.ts"
import { messageOf } from "../text-of.ts"

/** Without a window nobody could see that something is wrong, or end the application. */
export async function endAfterFailedStart(parts: Parts, error: unknown): Promise<void> {
  // The message is the only window: the application may already quit when it is closed.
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
    // Whoever started it by its icon sees no terminal.
    await dialog.showErrorBox("Tessro could not start", detail)
  }
  markAppQuitting()
  await stopEverything(shutdownTasks(parts))
  app.exit(1)
}
