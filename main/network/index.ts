import { logger } from "../core/logger.ts"
import type { Feature } from "../feature.ts"
import { touchesProxy } from "./proxy-settings.ts"
import { applySessionProxy } from "./session-proxy.ts"
import { syncTelegramProxy } from "./telegram-proxy.ts"
import { getUvMirrorEnv } from "./uv-mirrors.ts"

/** The user's proxy, and mirrors for regions where package servers are slow. */
export const network: Feature = {
  name: "network",
  start({ switches }) {
    if (switches.testMode) return
    // Determined early, so that the gateway needn't wait for it.
    getUvMirrorEnv().catch(error => logger.warn("The mirrors for uv could not be found out:", error))
  },
  async settingsChanged(changed, settings, { gatewayManager }) {
    if (!touchesProxy(changed)) return
    try {
      await syncTelegramProxy(settings, { preserveExistingWhenDisabled: false })
    } finally {
      // Even if the gateway's configuration is corrupt: that mustn't make requests bypass the proxy.
      await applySessionProxy(settings)
      if (gatewayManager.getStatus().state !== "stopped")
        gatewayManager.scheduleRequiredRestart("settings_proxy_change")
    }
  },
}
