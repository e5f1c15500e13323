import { isPlainObject } from "../../common/plain-object.ts"
import { logger } from "../core/logger.ts"
import { updateGatewayConfig } from "../gateway/config/gateway-config.ts"
import { oneProxyOf, type ProxySettings, resolveProxySettings } from "./proxy-settings.ts"
import { withoutLogin } from "./proxy-url.ts"

/**
 * Copies the application's proxy to Telegram's settings in the gateway's configuration. While the application's proxy
 * is off, the one that the user has set there stays, unless the proxy settings were just changed.
 */
export function syncTelegramProxy(
  settings: ProxySettings,
  { preserveExistingWhenDisabled = true } = {},
): Promise<void> {
  const wanted = settings.proxyEnabled ? oneProxyOf(resolveProxySettings(settings)) : ""
  return updateGatewayConfig(({ channels }) => {
    const telegram = isPlainObject(channels) && channels.telegram
    if (!isPlainObject(telegram)) return false
    const hasProxy = typeof telegram.proxy === "string" && telegram.proxy !== ""
    if (!settings.proxyEnabled && preserveExistingWhenDisabled && hasProxy) {
      logger.info("Skipped Telegram proxy sync because Tessro proxy is disabled and preserve mode is enabled")
      return false
    }
    if (!wanted && !hasProxy) return false
    if (wanted) telegram.proxy = wanted
    else delete telegram.proxy
    logger.info(`Synced Telegram proxy to Brantlix config (${withoutLogin(wanted) || "disabled"})`)
    return true
  })
}
