import { logger } from "../logger.ts"
import type { Parts } from "../startup/parts.ts"
import type { ShutdownTask } from "./tasks.ts"

/** Without a manager there is no gateway either: the quit came before the application had made one. */
export const gatewayShutdownTask = ({ gatewayManager }: Partial<Parts>): ShutdownTask => ({
  name: "gatewayManager.stop()",
  stop: () => gatewayManager?.stop(),
  async forceStop() {
    try {
      if (await gatewayManager?.forceTerminateOwnedProcessForQuit()) {
        logger.warn("Forced gateway process termination completed after quit timeout")
      }
    } catch (error) {
      logger.warn("Forced gateway termination failed after quit timeout:", error)
    }
  },
})
