import type { EventEmitter } from "node:events"
import { logger } from "../core/logger.ts"
import { forwardEvent } from "../core/page-events.ts"
import type { Feature } from "../core/startup/parts.ts"
import { scheduleGatewayRefresh } from "./gateway-files/gateway-refresh.ts"
import { syncProviderAuth } from "./gateway-files/sync-credentials.ts"
import { syncCustomProviderRoutes } from "./gateway-files/sync-provider.ts"
import { createProvidersHostService } from "./host.ts"
import { onModelProxyLost, stopModelRequestProxy } from "./model-proxy/proxy.ts"
import { registerProviderChannels } from "./older-api/channels.ts"
import { browserOAuth } from "./sign-in/browser-oauth.ts"
import { deviceOAuth } from "./sign-in/device-oauth.ts"
import type { SignInEvents } from "./sign-in/events.ts"

/** A reply that runs when a sign-in ends can still come to its end. */
const restartAfterSignInMs = 8000

const signIns: EventEmitter<SignInEvents>[] = [deviceOAuth, browserOAuth]

/** The user's accounts with vendors of models, and everything that the gateway has to know of them. */
export const providers: Feature = {
  name: "providers",
  host({ gatewayManager }) {
    registerProviderChannels(gatewayManager)
    onModelProxyLost(() => {
      syncCustomProviderRoutes()
        .then(() =>
          scheduleGatewayRefresh(gatewayManager, "Scheduling Gateway reload after the model proxy's end"),
        )
        .catch(error => logger.error("[model-proxy] Failed to give the providers new addresses:", error))
    })
    return { providers: createProvidersHostService(gatewayManager) }
  },
  pageEvents({ gatewayManager }) {
    for (const signIn of signIns) {
      forwardEvent(signIn, "oauth:code", "oauth:code", code => code)
      forwardEvent(signIn, "oauth:success", "oauth:success", success => ({
        ...success,
        success: true as const,
      }))
      forwardEvent(signIn, "oauth:error", "oauth:error", error => error)
      signIn.on("oauth:success", ({ provider, accountId }) => {
        const message = `[IPC] Scheduling Gateway restart after ${provider} OAuth success for ${accountId}...`
        scheduleGatewayRefresh(gatewayManager, message, { mode: "restart", delayMs: restartAfterSignInMs })
      })
    }
  },
  async start({ switches, gatewayPreparationFailure }) {
    if (!switches.testMode && !gatewayPreparationFailure) await syncProviderAuth()
  },
  stop: stopModelRequestProxy,
}
