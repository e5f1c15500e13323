import { app } from "#shell"
import { logger } from "../logger.ts"
import { markAppQuitting } from "./quitting.ts"
import type { ShutdownTask } from "./shutdown-tasks.ts"
import { forceStop, isDoneWithin } from "./stop-everything.ts"

const stopTimeoutMs = 3000

/**
 * Makes an uncaught error end the application, since its state can't be trusted any more. The tasks are stopped first.
 */
export function quitOnUncaughtErrors(tasks: () => ShutdownTask[]): void {
  let ending = false

  function end(message: string, error: unknown): void {
    logger.error(message, error)
    // The process may run out of work, and end before the timer below.
    process.exitCode = 1
    if (ending) return
    ending = true
    markAppQuitting()
    const started = tasks()
    for (const task of started) (async () => task.stop())().catch(() => {})
    setTimeout(() => {
      isDoneWithin(forceStop(started), 1000).finally(() => app.exit(1))
    }, stopTimeoutMs).unref()
  }

  process.on("uncaughtException", error => end("Uncaught exception in main process:", error))
  process.on("unhandledRejection", error => end("Unhandled promise rejection in main process:", error))
}
