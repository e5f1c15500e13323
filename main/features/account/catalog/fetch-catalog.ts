/*
 * Asks the platform for its model catalog and turns the answer into a list of unique models. A
 * failed request, an HTTP error and an unexpected payload are logged and give the same empty list,
 * so callers can't tell them from a catalog without usable models.
 */
import { fieldsOf } from "../../../../common/plain-object.ts"
import { hasVisionSupport } from "../../../../common/platform-account.ts"
import type { CatalogModel } from "../../../../common/provider-account.ts"
import { logger } from "../../../core/logger.ts"
import { messageOf, trimmedText } from "../../../core/text-of.ts"
import { platformSetting } from "../../../lumarix/endpoints.ts"
import { maskKnownSecrets } from "../../../lumarix/mask-known-secrets.ts"
import { requestPlatformApi } from "../../../lumarix/platform-api.ts"
import { sendToPlatform } from "../../../lumarix/send-to-platform.ts"
import { requestTimeout } from "../platform-response.ts"

/**
 * Stays 0 until a first request ends, so a refresh before that is not throttled.
 */
let lastFetch = 0

/** Returns when the last request for the catalog ended, even if it failed. */
export const lastCatalogFetch = () => lastFetch

/** Returns the platform's models in the order that it gives them, or an empty list if the request fails. */
export async function fetchPlatformModelCatalog(key: string): Promise<CatalogModel[]> {
  try {
    const response = await request(key)
    if (!response.ok) {
      logger.warn(`[api-key] model catalog fetch failed: HTTP ${response.status}`)
      return []
    }
    const { code, data } = fieldsOf(await response.json())
    if (code === 200 && Array.isArray(data)) return parsePlatformModelCatalog(data)
    logger.warn(`[api-key] model catalog returned unexpected payload (code=${code})`)
  } catch (error) {
    // The error's text may quote the key, which must not reach the log.
    const reason = maskKnownSecrets(messageOf(error), [key])
    logger.warn(`[api-key] failed to fetch LumarixAI model catalog: ${reason}`)
  } finally {
    // Also runs after the early returns above, so an HTTP error starts the throttle period too.
    lastFetch = Date.now()
  }
  return []
}

function request(key: string): Promise<Response> {
  // A configured full address takes precedence over the path on the platform's API.
  const url = platformSetting("catalogUrl")
  const signal = requestTimeout()
  return url
    ? sendToPlatform(url, { headers: { "x-api-key": key }, signal })
    : requestPlatformApi(platformSetting("catalogPath"), { apiKey: key, signal })
}

function parsePlatformModelCatalog(items: unknown[]): CatalogModel[] {
  const models = new Map<string, CatalogModel>()
  for (const item of items) {
    const { dictValue, dictLabel, status, isDefault } = fieldsOf(item)
    const id = trimmedText(dictValue)
    // The first entry with an id wins, and a missing status counts as available. For the ids a, b
    // with status "1", and a again, only the first a remains.
    if (!id || models.has(id) || (status && status !== "0")) continue
    models.set(id, {
      id,
      name: trimmedText(dictLabel) ?? id,
      isDefault: ["Y", "1", "true"].includes(String(isDefault)),
      supportsVision: hasVisionSupport(id),
    })
  }
  return [...models.values()]
}
