import type { ProviderAccount } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { isDefaultAccount } from "../accounts/default-account.ts"
import { isCustomLike } from "../accounts/older-form.ts"
import { listProviderAccountRecords } from "../accounts/records.ts"
import { hasApiKey } from "../accounts/secrets.ts"
import { registerAuthPlugin } from "../handed-in.ts"
import { stopOutdatedModelProxy } from "../model-proxy/proxy.ts"
import { syncAgentModelRegistries, updateAgentModelsJson } from "./agent-registry.ts"
import { listAgentIds } from "./agents.ts"
import { defaultModelRefFor, resolveFallbackModelRefs, setGatewayDefaultModel } from "./default-model.ts"
import { type RefreshableGateway, scheduleGatewayRefresh } from "./gateway-refresh.ts"
import { applyMoonshotWebSearch } from "./moonshot-search.ts"
import {
  assertGatewayApiProtocol,
  requireGatewayConfig,
  upsertModelsProviderEntry,
} from "./provider-entry.ts"
import { type RuntimeProvider, resolveRuntimeProvider } from "./runtime-provider.ts"
import { syncCredentials } from "./sync-credentials.ts"

/** Tells the gateway everything about an account. Its model answers at once when it is the default. */
export async function syncProviderToRuntime(
  account: ProviderAccount,
  gateway?: RefreshableGateway,
): Promise<void> {
  const isDefault = await isDefaultAccount(account)
  const { key } = await writeProvider(account, isDefault ? defaultModelRefFor(account) : undefined)
  await refreshRegistries("provider update")
  scheduleGatewayRefresh(gateway, `Scheduling Gateway reload after saving provider "${key}" config`)
}

/** `defaultRef` becomes the gateway's default model. */
export async function writeProvider(account: ProviderAccount, defaultRef?: string): Promise<RuntimeProvider> {
  const provider = await resolveRuntimeProvider(account)
  if (!provider) throw new Error(`"${account.label}" needs a base URL`)
  assertGatewayApiProtocol(provider.api, provider.key)
  await requireGatewayConfig()
  await syncCredentials(account)
  await updateGatewayConfigRaw(config => {
    applyMoonshotWebSearch(config, provider.key)
    upsertModelsProviderEntry(config, provider)
    if (defaultRef) setGatewayDefaultModel(config, defaultRef, resolveFallbackModelRefs(account))
    registerAuthPlugin(config, provider.key)
  })
  if (isCustomLike(account.vendorId) && provider.apiKey) {
    await updateAgentModelsJson(await listAgentIds(), provider)
  }
  return provider
}

export async function refreshRegistries(occasion: string): Promise<void> {
  try {
    await syncAgentModelRegistries()
  } catch (error) {
    logger.warn(`[provider-runtime] Failed to sync per-agent model registries after ${occasion}:`, error)
  }
}

/**
 * Runs before each start of the gateway: the addresses of the model-request proxy are new with each start of it. One
 * account that can't be written must not keep the gateway from starting.
 */
export async function syncCustomProviderRoutes(): Promise<void> {
  await stopOutdatedModelProxy()
  const routed = listProviderAccountRecords().filter(
    ({ id, vendorId, authMode, baseUrl }) =>
      vendorId === "custom" && authMode === "api_key" && baseUrl && hasApiKey(id),
  )
  for (const account of routed) {
    try {
      await writeProvider(account)
    } catch (error) {
      logger.warn(`[provider-runtime] Left out "${account.label}" before the gateway's start:`, error)
    }
  }
  if (routed.length) await refreshRegistries("routing")
}
