import { syncTelegramProxy } from "../../../network/telegram-proxy.ts"
import type { MaintenanceStep } from "../types.ts"

export const syncTelegramProxyStep: MaintenanceStep = {
  timing: "proxySyncMs",
  run: ({ settings }) => syncTelegramProxy(settings),
  // With a damaged configuration the gateway goes on with its last good copy.
  onFailure: { warn: "Failed to sync the proxy to Telegram's configuration:" },
}
