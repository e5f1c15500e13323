/*
 * Builds the state of the image settings from the gateway configuration, the agents and their
 * credentials. The chosen model decides which provider the agents are checked for, while the
 * relay's part describes the service even if another model is chosen. Saving uses the same result
 * twice: first for values that the payload leaves out, then as its answer.
 */
import type { ImageGenerationAgent, ImageGenerationSettings } from "../../../../common/host/media.ts"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { valueAt } from "../../../gateway/config/object-path.ts"
import { getImageRelayState, imageRelayKey } from "../../../providers/gateway-files/image-relay.ts"
import { getAgentsSnapshot } from "../../agents/read-snapshot.ts"
import { hasCredentials } from "./has-credentials.ts"
import { providerOf, readModelChoice, trimmedOrNull } from "./model-choice.ts"

export const defaultModel = "gpt-image-2"

export async function readImageGenerationSettings(): Promise<ImageGenerationSettings> {
  const config = await readGatewayConfig()
  const snapshot = await getAgentsSnapshot()
  const { defaultAgentId } = snapshot
  const choice = readModelChoice(valueAt(config, "agents.defaults.imageGenerationModel"))
  const provider = providerOf(choice.primary)
  const agents: ImageGenerationAgent[] = []
  for (const { id, name, isDefault } of snapshot.agents) {
    // Without a valid model there is no provider to check, so no agent counts as configured.
    const configured = provider !== null && (await hasCredentials(id, provider))
    agents.push({ id, name, isDefault, provider, configured })
  }
  const { enabled, baseUrl, providerKey = null } = getImageRelayState(config)
  // The fallback between providers counts as on unless the configuration has an explicit false; an
  // absent value gives true.
  return {
    config: choice,
    autoProviderFallback: valueAt(config, "agents.defaults.mediaGenerationAutoProviderFallback") !== false,
    defaultAgentId,
    agents,
    openAiRelay: {
      ...{ enabled, baseUrl, providerKey },
      model: relayModel(config, choice.primary),
      apiKeyConfigured: await hasCredentials(defaultAgentId, providerKey ?? imageRelayKey),
    },
  }
}

/** Returns the service's own name for its model. */
function relayModel(config: JsonObject, primary: string | null): string {
  // "openai/painter" gives "painter". For "google/painter" the primary says nothing about this
  // service, so the first model in the relay's own configuration is used, and then the default.
  const provider = providerOf(primary)
  if (primary && (provider === imageRelayKey || provider === "openai")) return withoutProvider(primary)
  const models = valueAt(config, `models.providers.${imageRelayKey}.models`)
  const first: unknown = Array.isArray(models) ? models[0] : undefined
  // An entry can be an object with an id or the bare name.
  return trimmedOrNull(isPlainObject(first) ? first.id : first) ?? defaultModel
}

/** Returns "model" for "provider/model", or the default model if nothing is left. */
export function withoutProvider(modelRef: string): string {
  // Cuts at the first slash, so "a/b/c" gives "b/c". A slash at the very start is no separator,
  // and "painter/" leaves nothing and gives the default.
  const slash = modelRef.indexOf("/")
  return trimmedOrNull(slash > 0 ? modelRef.slice(slash + 1) : modelRef) ?? defaultModel
}
