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

/** Handles every request to quit: the first is held until `cleanup` is done and then made again. */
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
