import { syncTelegramProxy } from "../../../network/telegram-proxy.ts"
import type { MaintenanceStep } from "../types.ts"

export const syncTelegramProxyStep: MaintenanceStep = {
  timing: "proxySyncMs",
  run: ({ settings }) => syncTelegramProxy(settings),
  // No reason to end the launch: if the configuration is corrupt, the gateway uses its last good copy.
  onFailure: { warn: "Failed to sync the proxy to Telegram's configuration:" },
}
