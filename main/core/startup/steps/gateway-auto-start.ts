import { forwardToRenderer } from "../../host-api/page-events.ts"
import { logger } from "../../logger.ts"
import { getSetting } from "../../settings/settings-store.ts"
import { textOf } from "../../text-of.ts"
import type { StartupStep } from "../step.ts"

export const gatewayAutoStartStep: StartupStep = {
  name: "gateway auto-start",
  inTestMode: true,
  awaited: true,
  async run({ switches, gatewayManager }) {
    if (switches.testMode) {
      logger.info("Gateway auto-start skipped in E2E mode")
      return
    }
    if (!(await getSetting("gatewayAutoStart"))) {
      logger.info("Gateway auto-start disabled in settings")
      return
    }
    try {
      logger.debug("Auto-starting Gateway...")
      await gatewayManager.start()
      logger.info("Gateway auto-start succeeded")
    } catch (error) {
      logger.error("Gateway auto-start failed:", error)
      forwardToRenderer("gateway:error", textOf(error))
    }
  },
}
