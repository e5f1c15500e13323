/*
 * Brings the stored platform account in line with the current catalog. The request runs before the
 * config lock is taken, so a slow answer doesn't hold up other work on the config. Under the lock
 * the account and the key are read again, and only a real difference is saved.
 */
import { platformAccountId } from "../../../../common/platform-account.ts"
import { logger } from "../../../core/logger.ts"
import { withConfigLock } from "../../../gateway/config/config-lock.ts"
import { getPlatformApiKey } from "../../../lumarix/key-store.ts"
import { createProviderChanges, mustSync } from "../../../providers/account-changes.ts"
import { getProviderAccount } from "../../../providers/accounts/account-records.ts"
import type { RefreshableGateway } from "../../../providers/gateway-files/gateway-refresh.ts"
import { fetchPlatformModelCatalog, lastCatalogFetch } from "./fetch-catalog.ts"
import { describePlatformProvider } from "./platform-provider.ts"

interface CatalogRefresh {
  /**
   * Also true when there was nothing to store, as for a throttled call or an unchanged catalog.
   */
  ok: boolean
  refreshed: boolean
  throttled: boolean
  /** The ids of the models that the platform offers. */
  models: string[]
  /**
   * Set whenever `refreshed` is false, and absent after a save.
   */
  reason?: string
}

const throttleMs = 300_000

/** Stores the models that the platform offers now. Without `force` it requests them at most once in five minutes. */
export async function refreshPlatformModelCatalog(
  gateway: RefreshableGateway,
  { force = false } = {},
): Promise<CatalogRefresh> {
  const failed = { ok: false, refreshed: false, throttled: false, models: [] }
  const key = getPlatformApiKey()
  if (!key) return { ...failed, reason: "no-api-key" }
  // Requests made elsewhere, such as during sign-in, count too. After 299,999 ms the call is still
  // throttled, after 300,000 ms it asks again.
  if (!force && Date.now() - lastCatalogFetch() < throttleMs) {
    return { ...failed, ok: true, throttled: true, reason: "throttled" }
  }
  const catalog = await fetchPlatformModelCatalog(key)
  if (!catalog.length) return { ...failed, reason: "catalog-empty-or-failed" }
  const result = { ...failed, ok: true, models: catalog.map(({ id }) => id) }
  try {
    return await withConfigLock(async () => {
      const stored = getProviderAccount(platformAccountId)
      // The user may have signed out or changed the key during the request. Saving then would
      // bring back a removed account.
      if (!stored || getPlatformApiKey() !== key) return { ...result, reason: "no-account" }
      // Can't be undefined here, because the catalog has at least one model and each has an id.
      const { model, fallbackModels, metadata } = describePlatformProvider(catalog)!
      const updated = { ...stored, model, fallbackModels, metadata }
      // Compared while `updated` still has the old `updatedAt`. With a new time in it, no two
      // versions would ever be equal.
      if (JSON.stringify(updated) === JSON.stringify(stored)) return { ...result, reason: "unchanged" }
      const updatedAt = new Date().toISOString()
      await createProviderChanges(gateway, mustSync).saveAccount({ ...updated, updatedAt })
      const fallbacks = `${result.models.length - 1} fallback(s)`
      logger.info(`[api-key] LumarixAI catalog refreshed: ${model} + ${fallbacks}`)
      return { ...result, refreshed: true }
    })
  } catch (error) {
    logger.error("[api-key] failed to apply refreshed LumarixAI catalog", error)
    return { ...result, ok: false, reason: "update-failed" }
  }
}
