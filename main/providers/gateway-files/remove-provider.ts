import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { setAt, valueAt } from "../../gateway/config/object-path.ts"
import { providersCountedAs } from "./active-providers.ts"
import { listAgentIds } from "./agent-files.ts"
import { removeFromRegistries, removeKeysFromRegistries } from "./agent-registry.ts"
import { removeAuthPlugin } from "./auth-plugin.ts"
import { changeAuthProfiles, removeApiKeyFromAuthProfiles, removeProviderProfiles } from "./auth-profiles.ts"
import { providerEntries } from "./provider-entry.ts"

/** Removes a provider from all of the gateway's files, and the default model if it is one of the provider's. */
export async function removeProviderEverywhere(key: string): Promise<void> {
  const keys = [key, ...providersCountedAs(key)]
  // First, since people edit the configuration by hand: if it is corrupt, nothing is removed at all.
  await updateGatewayConfigRaw(config => removeFromConfig(config, key, keys))
  for (const agentId of await listAgentIds()) {
    await changeAuthProfiles(
      agentId,
      store => keys.filter(provider => removeProviderProfiles(store, provider)).length > 0,
    )
  }
  await removeFromRegistries(key)
}

/** Removes a provider's API key from its entry, from the agents' credentials and from their registries. */
export async function removeKeyEverywhere(key: string): Promise<void> {
  await updateGatewayConfigRaw(config => {
    const entry = providerEntries(config)[key]
    if (!isPlainObject(entry) || !("apiKey" in entry)) return false
    delete entry.apiKey
    return true
  })
  await removeApiKeyFromAuthProfiles(key)
  await removeKeysFromRegistries(key)
}

function removeFromConfig(config: JsonObject, key: string, keys: string[]): boolean {
  const before = JSON.stringify(config)
  removeAuthPlugin(config, key)
  delete providerEntries(config)[key]
  const profiles = valueAt(config, "auth.profiles")
  for (const [id, profile] of Object.entries(isPlainObject(profiles) ? profiles : {})) {
    if (isPlainObject(profile) && keys.includes(String(profile.provider))) delete (profiles as JsonObject)[id]
  }
  removeFromDefaultModel(config, key)
  const hasChanged = JSON.stringify(config) !== before
  if (hasChanged) logger.info(`Removed provider "${key}" from brantlix.json`)
  return hasChanged
}

function removeFromDefaultModel(config: JsonObject, key: string): void {
  const isOfProvider = (ref: unknown) => typeof ref === "string" && ref.trim().startsWith(`${key}/`)
  const model = valueAt(config, "agents.defaults.model")
  if (isOfProvider(model)) setAt(config, "agents.defaults.model", undefined)
  if (!isPlainObject(model)) return
  if (isOfProvider(model.primary)) delete model.primary
  if (!Array.isArray(model.fallbacks)) return
  const rest = model.fallbacks.filter(ref => !isOfProvider(ref))
  if (rest.length) model.fallbacks = rest
  else delete model.fallbacks
}
