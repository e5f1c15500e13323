import { parseModelRef, runtimeProviderKey } from "../../../common/model-refs.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { readGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { listProviderAccountRecords } from "../accounts/account-records.ts"
import { changeAgentFile, listAgentIds, listAgentModels } from "./agent-files.ts"
import { ensureAnthropicMaxTokens } from "./max-tokens.ts"
import { normalizeModelCost } from "./model-entries.ts"
import { protocolOf } from "./provider-entry.ts"
import { type RuntimeProvider, resolveRuntimeProvider } from "./runtime-provider.ts"

/** Writes the provider into the agents' own registries, which fill the gaps of the gateway's configuration. */
export async function updateAgentModelsJson(agentIds: string[], provider: RuntimeProvider): Promise<void> {
  for (const agentId of agentIds) {
    try {
      await changeAgentFile(agentId, "models.json", content => {
        const providers = isPlainObject(content.providers) ? content.providers : {}
        content.providers = {
          ...providers,
          [provider.providerKey]: updated(providers[provider.providerKey], provider),
        }
        return true
      })
      logger.info(`Updated models.json for agent "${agentId}" provider "${provider.providerKey}"`)
    } catch (error) {
      logger.error(`Failed to update models.json for agent "${agentId}":`, error)
    }
  }
}

function updated(
  stored: unknown,
  { providerKey, baseUrl, api, models, apiKey, authHeader }: RuntimeProvider,
): JsonObject {
  const entry: JsonObject = { ...(isPlainObject(stored) ? stored : {}), baseUrl, api }
  if (apiKey) entry.apiKey = apiKey
  if (authHeader) entry.authHeader = authHeader
  const before = Array.isArray(entry.models) ? entry.models.filter(isPlainObject) : []
  if (models.length) {
    entry.models = models.map(model => {
      const merged = { ...before.find(({ id }) => id === model.id), ...model }
      return { ...merged, cost: normalizeModelCost(merged.cost) }
    })
  }
  ensureAnthropicMaxTokens(entry, providerKey)
  return entry
}

/** Writes the model that each agent uses into its own registry. */
export async function syncAgentModelRegistries(agentIds?: ReadonlySet<string>): Promise<void> {
  const accounts = new Map(
    listProviderAccountRecords().map(account => [runtimeProviderKey(account), account] as const),
  )
  const config = await readGatewayConfigRaw()
  for (const { id, modelRef } of listAgentModels(config)) {
    const model = agentIds && !agentIds.has(id) ? null : parseModelRef(modelRef)
    if (!model) continue
    const account = accounts.get(model.providerKey)
    if (!account) {
      const key = model.providerKey
      logger.warn(`[provider-runtime] No provider account mapped to runtime key "${key}" for agent "${id}"`)
      continue
    }
    const provider = await resolveRuntimeProvider({ ...account, model: modelRef!, fallbackModels: [] })
    if (provider) await updateAgentModelsJson([id], { ...provider, api: protocolOf(config, provider) })
  }
}

/** Removes a provider's API key from the agents' registries. */
export async function removeKeysFromRegistries(key: string): Promise<void> {
  await changeRegistries(providers => {
    const entry = providers[key]
    if (!isPlainObject(entry) || !("apiKey" in entry)) return false
    delete entry.apiKey
    return true
  })
}

export async function removeFromRegistries(key: string): Promise<void> {
  await changeRegistries(providers => key in providers && delete providers[key])
}

async function changeRegistries(change: (providers: JsonObject) => boolean): Promise<void> {
  for (const agentId of await listAgentIds()) {
    try {
      await changeAgentFile(
        agentId,
        "models.json",
        ({ providers }) => isPlainObject(providers) && change(providers),
      )
    } catch (error) {
      logger.error(`Failed to update models.json for agent "${agentId}":`, error)
    }
  }
}
