import { logger } from "../../logger.ts"
import { firstPaint } from "../../window/main-window.ts"
import type { StartupStep } from "../step.ts"

export const gatewayManagerStep: StartupStep = {
  name: "gateway manager",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    const [{ GatewayManager }, { ChatHistoryLimiter }, { syncCustomProviderRoutes }, upgrade] =
      await Promise.all([
        import("../../../gateway/manager/gateway-manager.ts"),
        import("../../../gateway/host/chat-history-limiter.ts"),
        import("../../../providers/gateway-files/sync-before-start.ts"),
        import("../../../gateway/launch/upgrade-snapshot.ts"),
      ])
    parts.gatewayManager = new GatewayManager({
      beforeLaunch: upgrade.takeUpgradeSnapshot,
      async beforeManagedProcessSpawn() {
        if (parts.gatewayBackupFailure) {
          await upgrade.takeUpgradeSnapshot()
          parts.gatewayBackupFailure = undefined
          await syncKeys()
        }
        await syncCustomProviderRoutes().catch(error =>
          logger.warn("The accounts can't be read; the Gateway starts with its previous providers:", error),
        )
      },
      backgroundTasks: parts.switches.testMode ? [loadMaintenance] : [loadMaintenance, checkPython],
      onGatewayReady: upgrade.finishUpgrade,
    })
    parts.chatHistoryLimiter = new ChatHistoryLimiter()
  },
}

/** Writes the API keys for the gateway, which the start skips as long as `gatewayBackupFailure` is set. */
async function syncKeys(): Promise<void> {
  const { syncProviderAuth } = await import("../../../providers/gateway-files/sync-credentials.ts")
  await syncProviderAuth().catch(error => logger.warn("Failed to update the API keys of the Gateway:", error))
}

/** Imports code that is large and needed soon, while the gateway's start still looks for a running gateway. */
async function loadMaintenance(): Promise<void> {
  await import("../../../gateway/launch/maintenance.ts")
}

async function checkPython(): Promise<void> {
  await firstPaint
  const { ensureManagedPythonInBackground } = await import("../../../features/python/ensure-python.ts")
  await ensureManagedPythonInBackground()
}
