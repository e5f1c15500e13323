import { create } from "zustand"
import { defaultGatewayPort, type GatewayStatus } from "../../../common/gateway-status.ts"
import type { GatewayHealth } from "../../../common/host/gateway.ts"
import { createGatewayRouter } from "../gateway-events/router.ts"
import { hostApi } from "../host/host-api.ts"
import { hostEvents } from "../host/host-events.ts"
import { requireSuccess } from "./require-success.ts"

/** The last result of a health check, and what the gateway's events have added since. */
export type HealthRecord = (GatewayHealth | { ok: true }) & { brantlixHealth?: unknown; presence?: unknown }

interface GatewayStore {
  status: GatewayStatus
  isInitialized: boolean
  /** Fetches the status and subscribes to the gateway's events. After a failure, it can be called again. */
  init: () => Promise<void>
  start: () => Promise<void>
  restart: (reason?: string) => Promise<void>
  rpc: <T = unknown>(method: string, params?: unknown, timeoutMs?: number) => Promise<T>

  // For extensions. No page uses these.
  health: HealthRecord | null
  lastError: string | null
  stop: () => Promise<void>
  checkHealth: () => Promise<GatewayHealth>
  setStatus: (status: GatewayStatus) => void
  clearError: () => void
}

const pollMs = 30_000

export const useGatewayStore = create<GatewayStore>()((set, get) => {
  const router = createGatewayRouter({ isGatewayReady: () => get().status.gatewayReady !== false })
  let initializing: Promise<void> | null = null
  let subscribed = false

  const announceReady = ({ state, gatewayReady }: GatewayStatus) => {
    if (state === "running" && gatewayReady !== false) router.gatewayReady()
  }

  /** Fetches the status again, since an event may have been missed, or not sent because nothing had changed. */
  const reconcile = async (log = false) => {
    const status = await hostApi.gateway.status().catch(() => null)
    const before = get().status.state
    if (!status || status.state === before) return
    if (log) console.info(`[gateway-store] reconciled stale state: ${before} → ${status.state}`)
    set({ status })
  }

  const subscribe = () => {
    hostEvents.onGatewayStatus(status => {
      set({ status, ...(status.state === "running" && { lastError: null }) })
      announceReady(status)
    })
    hostEvents.onGatewayError(error =>
      set({ lastError: (typeof error === "string" ? error : error?.message) || "Gateway error" }),
    )
    hostEvents.onGatewayNotification(router.notification)
    hostEvents.onGatewayHealth(brantlixHealth =>
      set(({ health }) => ({ health: { ...health, ok: true, brantlixHealth } })),
    )
    hostEvents.onGatewayPresence(presence =>
      set(({ health }) => ({ health: { ...(health ?? { ok: true }), presence } })),
    )
    hostEvents.onGatewayChatMessage(router.chatMessage)
    hostEvents.onChatRuntimeEvent(router.runtimeEvent)
    hostEvents.onCronResult(router.cronResult)
    hostEvents.onChatAdmission(router.admission)
    setInterval(() => reconcile(true), pollMs)
  }

  const initialize = async () => {
    try {
      const status = await hostApi.gateway.status()
      set({ status })
      announceReady(status)
      if (!subscribed) subscribe()
      subscribed = true
      set({ isInitialized: true })
      await reconcile()
    } catch (error) {
      console.error("Failed to initialize Gateway:", error)
      set({ lastError: String(error) })
    }
  }

  /** Shows "starting" immediately (an optimistic update). The outcome arrives as a status event. */
  const launch = async (request: () => Promise<object>, fallback: string) => {
    const show = (state: "starting" | "error", error?: string) =>
      set(({ status }) => ({ status: { ...status, state, ...(state === "error" && { error }) } }))
    show("starting")
    set({ lastError: null })
    try {
      const response = (await request()) as { success?: boolean; error?: string }
      if (response?.success === true) return await reconcile()
      show("error", response?.error)
      set({ lastError: response?.error || fallback })
    } catch (error) {
      show("error", String(error))
      set({ lastError: String(error) })
    }
  }

  return {
    status: { state: "stopped", port: defaultGatewayPort },
    health: null,
    isInitialized: false,
    lastError: null,

    init: async () => {
      if (get().isInitialized) return
      initializing ??= initialize().finally(() => {
        initializing = null
      })
      await initializing
    },
    start: () => launch(hostApi.gateway.start, "Failed to start Gateway"),
    restart: (reason = "renderer_gateway_store_restart") =>
      launch(() => hostApi.gateway.restart(reason), "Failed to restart Gateway"),
    stop: async () => {
      try {
        requireSuccess(await hostApi.gateway.stop(), "Failed to stop Gateway")
        set(({ status }) => ({ status: { ...status, state: "stopped" }, lastError: null }))
      } catch (error) {
        console.error("Failed to stop Gateway:", error)
        set({ lastError: String(error) })
      }
    },
    checkHealth: async () => {
      const health = await hostApi.gateway
        .health(false)
        .catch((error): GatewayHealth => ({ ok: false, error: String(error) }))
      set({ health })
      return health
    },
    rpc: <T>(method: string, params?: unknown, timeoutMs?: number) =>
      hostApi.gateway.rpc(method, params, timeoutMs) as Promise<T>,
    setStatus: status => set({ status }),
    clearError: () => set({ lastError: null }),
  }
})
