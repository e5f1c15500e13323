import { runtimeProviderKey } from "../../../common/model-refs.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { readGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { getDefaultProviderAccountId, listProviderAccountRecords } from "../accounts/account-records.ts"
import { hasApiKey, hasProviderSecret } from "../accounts/provider-secrets.ts"
import { keepModelProxyPort, stopOutdatedModelProxy } from "../model-proxy/provider-routes.ts"
import { modelRefOf } from "./agent-files.ts"
import { azureBaseUrl } from "./base-url.ts"
import { defaultModelRefFor } from "./default-model.ts"
import { markLostBaseUrls } from "./lost-base-urls.ts"
import { providerEntries } from "./provider-entry.ts"

/**
 * Runs before each start of the gateway, since the URLs of the model-request proxy can change with each start of the
 * proxy. Also restores accounts that are missing in a new configuration, for example because the old one was lost. An
 * account that can't be written is left out: it must not keep the gateway from starting.
 */
export async function syncCustomProviderRoutes(): Promise<void> {
  await stopOutdatedModelProxy()
  // Without the lock, an account that is being removed could come back, as at a sign-out.
  await withConfigLock(async () => {
    await writeRoutes()
    await markLostBaseUrls()
  })
}

async function writeRoutes(): Promise<void> {
  const config = await readGatewayConfigRaw()
  const known = providerEntries(config)
  for (const [key, entry] of Object.entries(known)) keepModelProxyPort(key, String(fieldsOf(entry).baseUrl))
  const lostDefault = modelRefOf(valueAt(config, "agents.defaults.model"))
    ? null
    : getDefaultProviderAccountId()
  const accounts = listProviderAccountRecords()
  if (!accounts.length) return
  const { describeProvider, refreshRegistries, writeEntries } = await import("./sync-provider.ts")
  let hasWritten = false
  for (const account of accounts) {
    const { id, vendorId, authMode, baseUrl } = account
    const isRouted = vendorId === "custom" && authMode === "api_key" && baseUrl && hasApiKey(id)
    // After a sign-out, the account stays stored, but without its key.
    const canAnswer = authMode === "local" || hasProviderSecret(id)
    const isLost = canAnswer && !Object.hasOwn(known, runtimeProviderKey(account))
    // Earlier versions wrote these URLs of Azure unchanged.
    const isTranslated = canAnswer && baseUrl && azureBaseUrl(baseUrl, account.apiProtocol) !== baseUrl
    if (!isRouted && !isLost && !isTranslated && id !== lostDefault) continue
    try {
      const defaultRef = id === lostDefault ? defaultModelRefFor(account) : undefined
      await writeEntries(account, await describeProvider(account), defaultRef)
      hasWritten = true
    } catch (error) {
      logger.warn(`[provider-runtime] Left out "${account.label}" before the gateway's start:`, error)
    }
  }
  if (hasWritten) await refreshRegistries("routing")
}
