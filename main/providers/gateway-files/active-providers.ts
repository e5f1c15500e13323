import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { readGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { listAgentIds, modelRefOf } from "./agent-files.ts"
import { readAuthProfiles } from "./auth-profiles.ts"
import { providerEntries } from "./provider-entry.ts"

/** Sign-ins whose credentials count as those of a vendor. */
const aliases: Record<string, string> = { "openai-codex": "openai", "google-gemini-cli": "google" }

export const providersCountedAs = (key: string) =>
  Object.keys(aliases).filter(alias => aliases[alias] === key)

/** Returns all providers that the gateway knows, by an entry, a plug-in, the default model or credentials. */
export async function collectActiveProviderIds(
  config: JsonObject,
  snapshot?: ProvidersSnapshot,
): Promise<Set<string>> {
  const { providers, defaultModel } = snapshot ?? (await getProvidersSnapshot(config))
  const ids = new Set([
    ...Object.keys(providerEntries(config)),
    ...enabledAuthPlugins(config),
    ...(defaultModel?.includes("/") ? [defaultModel.split("/")[0]!] : []),
    ...Object.keys(providers),
  ])
  // The provider has discontinued this sign-in.
  ids.delete("qwen-portal")
  return ids
}

export interface ProvidersSnapshot {
  /** Each provider's entry in the gateway's configuration, or {} if there are only credentials for it. */
  providers: Record<string, JsonObject>
  defaultModel: string | null
}

export async function getProvidersSnapshot(config?: JsonObject): Promise<ProvidersSnapshot> {
  config ??= await readGatewayConfigRaw()
  const entries = Object.entries(providerEntries(config)).filter(([, entry]) => isPlainObject(entry))
  const others = (await providersWithCredentials(config)).map(key => [key, {}] as const)
  return {
    providers: Object.fromEntries([...others, ...entries]) as ProvidersSnapshot["providers"],
    defaultModel: modelRefOf(valueAt(config, "agents.defaults.model")),
  }
}

function enabledAuthPlugins(config: JsonObject): string[] {
  const entries = valueAt(config, "plugins.entries")
  if (!isPlainObject(entries)) return []
  return Object.entries(entries).flatMap(([name, entry]) =>
    name.endsWith("-auth") && isPlainObject(entry) && entry.enabled ? [name.slice(0, -"-auth".length)] : [],
  )
}

async function providersWithCredentials(config: JsonObject): Promise<string[]> {
  const configured = valueAt(config, "auth.profiles")
  const profiles: unknown[] = isPlainObject(configured) ? Object.values(configured) : []
  try {
    for (const agentId of await listAgentIds()) {
      profiles.push(...Object.values((await readAuthProfiles(agentId)).profiles))
    }
  } catch (error) {
    logger.error("Failed to read the agents' credentials for active providers:", error)
  }
  const providers = profiles.flatMap(profile =>
    isPlainObject(profile) && typeof profile.provider === "string" ? [profile.provider] : [],
  )
  return [...new Set(providers.map(provider => aliases[provider] ?? provider))]
}
