import { logger } from "../core/logger.ts"
import type { Feature } from "../feature.ts"
import { touchesProxy } from "./proxy-url.ts"
import { applySessionProxy } from "./session-proxy.ts"
import { syncTelegramProxy } from "./telegram-proxy.ts"
import { getUvMirrorEnv } from "./uv-mirrors.ts"

/** The user's proxy, and mirrors where package servers are slow. */
export const network: Feature = {
  name: "network",
  start({ switches }) {
    if (switches.testMode) return
    // Decided by the time that the gateway needs it.
    getUvMirrorEnv().catch(error => logger.warn("The mirrors for uv could not be found out:", error))
  },
  async settingsChanged(changed, settings, { gatewayManager }) {
    if (!touchesProxy(changed)) return
    try {
      await syncTelegramProxy(settings, { preserveExistingWhenDisabled: false })
    } finally {
      // Also when the gateway's configuration is damaged: nothing may go past the proxy for that.
      await applySessionProxy(settings)
      if (gatewayManager.getStatus().state !== "stopped")
        gatewayManager.scheduleRequiredRestart("settings_proxy_change")
    }
  },
}
