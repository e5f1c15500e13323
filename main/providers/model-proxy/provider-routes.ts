import type { ProviderAuthMode } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { ModelRequestProxy } from "./model-request-proxy.ts"

export interface ProviderRoute {
  vendorId: string
  authMode: ProviderAuthMode
  runtimeKey: string
  /** The provider's own URL. */
  baseUrl: string
}

/**
 * Seconds. A URL that the user has entered can lead to a slow computer that reads a long chat, or to a relay that sends
 * a long file only when it is complete. The system notices a dead connection after one minute (TCP keep-alive).
 */
export const readTimeoutSeconds = 900

/**
 * The gateway has to time out first, even with a longer timeout in its settings: it would retry what the proxy aborts.
 */
const proxyTimeoutMs = 86_400_000

const modelRequestProxy = new ModelRequestProxy()

/**
 * Returns the URL that the gateway gets for a provider: a route of the proxy, or the provider's own URL if none
 * applies. Never rejects.
 */
export async function setupModelProxyRoute(provider: ProviderRoute): Promise<string> {
  const { vendorId, authMode, runtimeKey, baseUrl } = provider
  const isRouted = vendorId === "custom" && authMode === "api_key" && isWebAddress(baseUrl)
  if (!isRouted || hasOllamaPort(baseUrl)) return baseUrl
  try {
    return await modelRequestProxy.upsertRoute({
      routeId: runtimeKey,
      upstreamBaseUrl: baseUrl,
      timeoutMs: proxyTimeoutMs,
    })
  } catch (error) {
    const reason = messageOf(error)
    logger.warn(
      `[model-proxy] Route setup failed for ${runtimeKey}; using direct provider connection: ${reason}`,
    )
    return baseUrl
  }
}

/**
 * Keeps the port of an earlier run if `address` is a URL of the proxy. While the gateway's configuration is corrupt,
 * the gateway uses the last good one, and can't be given a new URL.
 */
export function keepModelProxyPort(runtimeKey: string, address: string): void {
  const { hostname, port, pathname } = URL.parse(address) ?? {}
  const isOwn = hostname === "127.0.0.1" && pathname === `/providers/${encodeURIComponent(runtimeKey)}`
  if (isOwn) modelRequestProxy.preferPort(Number(port))
}

/** Stops the worker if the settings for the user's proxy have changed since its start. Never rejects. */
export async function stopOutdatedModelProxy(): Promise<void> {
  try {
    await modelRequestProxy.stopOutdated()
  } catch (error) {
    logger.warn("[model-proxy] Failed to read the proxy settings; the worker keeps the old ones:", error)
  }
}

/**
 * Calls `listener` whenever the proxy's worker has ended on its own: its URLs don't work until their routes are added
 * again.
 */
export function onModelProxyLost(listener: () => void): void {
  modelRequestProxy.on("lost", listener)
}

export const stopModelRequestProxy = () => modelRequestProxy.stop()

/**
 * Ollama isn't routed: the gateway has to recognise it by its port and enlarge its context window. Otherwise, Ollama
 * drops the user's message from a longer chat.
 */
const hasOllamaPort = (url: string) => URL.parse(url)?.port === "11434"

const isWebAddress = (url: string) => /^https?:$/.test(URL.parse(url)?.protocol ?? "")
