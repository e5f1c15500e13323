import type { ProviderAccount } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { isDefaultAccount } from "../accounts/default-account.ts"
import { isCustomLike } from "../accounts/legacy-form.ts"
import { listAgentIds } from "./agent-files.ts"
import { syncAgentModelRegistries, updateAgentModelsJson } from "./agent-registry.ts"
import { registerAuthPlugin } from "./auth-plugin.ts"
import { defaultModelRefFor, setGatewayDefaultModel } from "./default-model.ts"
import { type RefreshableGateway, scheduleGatewayRefresh } from "./gateway-refresh.ts"
import { applyMoonshotWebSearch } from "./moonshot-search.ts"
import {
  assertGatewayApiProtocol,
  requireGatewayConfig,
  upsertModelsProviderEntry,
} from "./provider-entry.ts"
import { type RuntimeProvider, resolveRuntimeProvider } from "./runtime-provider.ts"
import { syncProviderAuth } from "./sync-credentials.ts"

/** Writes an account into the gateway's files, and the gateway's default model if the account is the default. */
export async function syncProviderToRuntime(
  account: ProviderAccount,
  gateway?: RefreshableGateway,
): Promise<void> {
  const isDefault = await isDefaultAccount(account)
  const { providerKey } = await writeProvider(account, isDefault ? defaultModelRefFor(account) : undefined)
  await refreshRegistries("provider update")
  scheduleGatewayRefresh(gateway, `Scheduling Gateway reload after saving provider "${providerKey}" config`)
}

/** Writes the account, and the credentials of all accounts. `defaultRef` becomes the gateway's default model. */
export async function writeProvider(account: ProviderAccount, defaultRef?: string): Promise<RuntimeProvider> {
  const provider = await describeProvider(account)
  await requireGatewayConfig()
  // Those of all accounts, since a corrupt file of an agent is replaced by a new one here.
  await syncProviderAuth()
  await writeEntries(account, provider, defaultRef)
  return provider
}

export async function describeProvider(account: ProviderAccount): Promise<RuntimeProvider> {
  const provider = await resolveRuntimeProvider(account)
  if (!provider) throw new Error(`"${account.label}" needs a base URL`)
  assertGatewayApiProtocol(provider.api, provider.providerKey)
  return provider
}

export async function writeEntries(
  account: ProviderAccount,
  provider: RuntimeProvider,
  defaultRef?: string,
): Promise<void> {
  await updateGatewayConfigRaw(config => {
    applyMoonshotWebSearch(config, provider.providerKey)
    upsertModelsProviderEntry(config, provider)
    if (defaultRef) setGatewayDefaultModel(config, account, defaultRef)
    registerAuthPlugin(config, provider.providerKey)
  })
  if (isCustomLike(account.vendorId) && provider.apiKey) {
    await updateAgentModelsJson(await listAgentIds(), provider)
  }
}

export async function refreshRegistries(occasion: string): Promise<void> {
  try {
    await syncAgentModelRegistries()
  } catch (error) {
    logger.warn(`[provider-runtime] Failed to sync per-agent model registries after ${occasion}:`, error)
  }
}
