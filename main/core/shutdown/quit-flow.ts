import type { CancellableEvent } from "../../../shell/types.ts"
import { logger } from "../logger.ts"
import { markAppQuitting } from "./quitting.ts"

interface QuitCleanupState {
  cleanupStarted: boolean
  cleanupCompleted: boolean
}

function decideQuitStep(state: QuitCleanupState): "allow-quit" | "cleanup-in-progress" | "start-cleanup" {
  if (state.cleanupCompleted) return "allow-quit"
  if (state.cleanupStarted) return "cleanup-in-progress"
  state.cleanupStarted = true
  return "start-cleanup"
}

/**
 * Returns the handler of "before-quit" events. It cancels all requests to quit until `cleanup`, which the first one
 * starts, is done, and then calls `quit`.
 */
export function createQuitFlow(cleanup: () => Promise<void>, quit: () => void) {
  const state: QuitCleanupState = { cleanupStarted: false, cleanupCompleted: false }

  return async (event: CancellableEvent): Promise<void> => {
    markAppQuitting()
    const step = decideQuitStep(state)
    if (step === "allow-quit") return
    event.preventDefault()
    if (step === "cleanup-in-progress") {
      logger.debug("Quit requested while cleanup already in progress; waiting for shutdown task to finish")
      return
    }
    await cleanup()
    state.cleanupCompleted = true
    quit()
  }
}
