import { logger } from "../core/logger.ts"
import type { Feature } from "../feature.ts"
import { scheduleGatewayRefresh } from "./gateway-files/gateway-refresh.ts"
import { syncCustomProviderRoutes } from "./gateway-files/sync-before-start.ts"
import { syncProviderAuth } from "./gateway-files/sync-credentials.ts"
import { createProvidersHostService } from "./host.ts"
import { registerProviderChannels } from "./legacy-api/legacy-provider-channels.ts"
import { onModelProxyLost, stopModelRequestProxy } from "./model-proxy/provider-routes.ts"

/** Stores the user's accounts with model vendors, and writes them into the gateway's files. */
export const providers: Feature = {
  name: "providers",
  host({ gatewayManager }) {
    registerProviderChannels(gatewayManager)
    onModelProxyLost(() => {
      syncCustomProviderRoutes()
        .then(() =>
          scheduleGatewayRefresh(gatewayManager, "Scheduling Gateway reload after the model proxy's end"),
        )
        .catch(error => logger.error("[model-proxy] Failed to update the providers' URLs:", error))
    })
    return { providers: createProvidersHostService(gatewayManager) }
  },
  async start({ switches, gatewayBackupFailure }) {
    if (!switches.testMode && !gatewayBackupFailure) await syncProviderAuth()
  },
  stop: stopModelRequestProxy,
}
