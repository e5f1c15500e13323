/*
 * Tells the page whether the relay provider is selected and usable. It combines the gateway's own
 * list of providers with the configured model and the credentials of the default agent. If the
 * gateway doesn't list the relay, the result is empty.
 */
import type { ImageGenerationProvider } from "../../../../common/host/media.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { loadGatewayModule } from "../../../gateway/config/gateway-modules.ts"
import { valueAt } from "../../../gateway/config/object-path.ts"
import { imageRelayKey } from "../../../providers/gateway-files/image-relay.ts"
import { getAgentsSnapshot } from "../../agents/read-snapshot.ts"
import { hasCredentials } from "./has-credentials.ts"
import { providerOf } from "./model-choice.ts"

/** Lists only one of the gateway's image providers: the one whose URL the user can choose. */
export async function listImageGenerationProviders(): Promise<ImageGenerationProvider[]> {
  const config = await readGatewayConfig()
  const { defaultAgentId } = await getAgentsSnapshot()
  const { resolveAgentModelPrimaryValue } = await loadGatewayModule("image-generation-core")
  const { listRuntimeImageGenerationProviders } = await loadGatewayModule("image-generation-runtime")
  const choice = valueAt(config, "agents.defaults.imageGenerationModel") as string | undefined
  // Compares providers, not whole references: "tessro-openai-image/painter" selects the relay
  // whatever the model is called.
  const chosen = providerOf(resolveAgentModelPrimaryValue(choice) ?? null)
  const relay = listRuntimeImageGenerationProviders({ config }).filter(({ id }) => id === imageRelayKey)
  // A selected relay counts as configured without a look at the credentials. Otherwise the default
  // agent needs a key or a sign-in for it.
  const canUseRelay = chosen === imageRelayKey || (await hasCredentials(defaultAgentId, imageRelayKey))
  return relay.map(({ id, label, defaultModel, models }) => ({
    ...{ id, label, defaultModel, models },
    available: true,
    selected: chosen === id,
    configured: canUseRelay,
  }))
}
