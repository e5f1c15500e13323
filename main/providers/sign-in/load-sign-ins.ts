import type { EventEmitter } from "node:events"
import { forwardEvent } from "../../core/host-api/page-events.ts"
import { type RefreshableGateway, scheduleGatewayRefresh } from "../gateway-files/gateway-refresh.ts"
import type { SignInEvents } from "./events.ts"

/** Gives a running reply time to finish when a sign-in has succeeded. */
const restartAfterSignInMs = 8000

let loaded: ReturnType<typeof load> | undefined

/** Imports both kinds of sign-in. Most starts need neither. */
export function loadSignIns(gateway: RefreshableGateway) {
  loaded ??= load(gateway)
  return loaded
}

async function load(gateway: RefreshableGateway) {
  const { browserOAuth } = await import("./browser-oauth.ts")
  const { deviceOAuth } = await import("./device-oauth.ts")
  connect(browserOAuth, gateway)
  connect(deviceOAuth, gateway)
  return { browserOAuth, deviceOAuth }
}

/** Forwards a sign-in's events to the page, and restarts the gateway after its success. */
function connect(signIn: EventEmitter<SignInEvents>, gateway: RefreshableGateway): void {
  forwardEvent(signIn, "oauth:code", "oauth:code", code => code)
  forwardEvent(signIn, "oauth:success", "oauth:success", success => ({ ...success, success: true as const }))
  forwardEvent(signIn, "oauth:error", "oauth:error", error => error)
  signIn.on("oauth:success", ({ provider, accountId }) => {
    const message = `[IPC] Scheduling Gateway restart after ${provider} OAuth success for ${accountId}...`
    scheduleGatewayRefresh(gateway, message, { mode: "restart", delayMs: restartAfterSignInMs })
  })
}
