import type { ProviderAuthMode } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { ModelRequestProxy } from "./model-request-proxy.ts"

export interface ProviderRoute {
  vendorId: string
  authMode: ProviderAuthMode
  runtimeKey: string
  /** The provider's own address. */
  baseUrl: string
}

/**
 * Seconds. Behind an address that somebody typed can be a slow computer that reads a long chat, or a relay that sends a
 * long file only when all of it is written. The system notices a dead line after one minute.
 */
export const longestSilence = 900

/** The gateway is to give up first, also where it was told to wait longer: what is cut here would be asked for once more. */
const aDayMs = 86_400_000

const modelRequestProxy = new ModelRequestProxy()

/** The address that the gateway gets for a provider: its route, or its own address where none applies. Never fails. */
export async function setupModelProxyRoute(provider: ProviderRoute): Promise<string> {
  const { vendorId, authMode, runtimeKey, baseUrl } = provider
  const isRouted = vendorId === "custom" && authMode === "api_key" && isWebAddress(baseUrl)
  if (!isRouted || isOllama(baseUrl)) return baseUrl
  try {
    return await modelRequestProxy.upsertRoute({
      routeId: runtimeKey,
      upstreamBaseUrl: baseUrl,
      timeoutMs: aDayMs,
    })
  } catch (error) {
    const reason = messageOf(error)
    logger.warn(
      `[model-proxy] Route setup failed for ${runtimeKey}; using direct provider connection: ${reason}`,
    )
    return baseUrl
  }
}

/** While the gateway's settings are damaged it works with its last good ones, and can't be told another place. */
export function keepModelProxyPlace(runtimeKey: string, address: string): void {
  const { hostname, port, pathname } = URL.parse(address) ?? {}
  const isOwn = hostname === "127.0.0.1" && pathname === `/providers/${encodeURIComponent(runtimeKey)}`
  if (isOwn) modelRequestProxy.preferPort(Number(port))
}

/** Stops a worker that was started with other proxy variables than the settings have now. Never fails. */
export async function stopOutdatedModelProxy(): Promise<void> {
  try {
    await modelRequestProxy.stopOutdated()
  } catch (error) {
    logger.warn(
      "[model-proxy] Failed to read the proxy settings; the worker goes on with the old ones:",
      error,
    )
  }
}

/** Runs when the worker ended by itself: the addresses that it gave are dead until their routes are set up again. */
export function onModelProxyLost(listener: () => void): void {
  modelRequestProxy.on("lost", listener)
}

export const stopModelRequestProxy = () => modelRequestProxy.stop()

/** The gateway has to see that it is Ollama: asked like others, that forgets the question of a longer chat. */
const isOllama = (url: string) => URL.parse(url)?.port === "11434"

const isWebAddress = (url: string) => /^https?:$/.test(URL.parse(url)?.protocol ?? "")
