import { forwardToRenderer } from "../../host-api/page-events.ts"
import { logger } from "../../logger.ts"
import { messageOf } from "../../text-of.ts"
import type { StartupStep } from "../step.ts"

export const upgradeSnapshotStep: StartupStep = {
  name: "upgrade snapshot",
  inTestMode: false,
  awaited: true,
  async run(parts) {
    const { takeUpgradeSnapshot } = await import("../../../gateway/launch/upgrade-snapshot.ts")
    try {
      await takeUpgradeSnapshot()
    } catch (error) {
      logger.error("The Gateway's files could not be prepared:", error)
      parts.gatewayBackupFailure = messageOf(error)
      forwardToRenderer("gateway:error", parts.gatewayBackupFailure)
    }
  },
}
