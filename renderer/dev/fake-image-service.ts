/*
 * Keeps one settings object in memory, which reading returns and saving replaces. Saving derives
 * the model reference, the agents' provider and the relay's fields from the same few wanted
 * values, so that they agree with each other.
 */
import type { ImageGenerationSettings } from "../../common/host/media.ts"
import type { HostService } from "../../common/host-api.ts"

const key = "tessro-openai-image"

let settings: ImageGenerationSettings = {
  config: { primary: null, fallbacks: [], timeoutMs: null },
  autoProviderFallback: true,
  defaultAgentId: "main",
  agents: [{ id: "main", name: "Tessro", isDefault: true, provider: null, configured: false }],
  openAiRelay: {
    enabled: false,
    baseUrl: "",
    model: "gpt-image-2",
    providerKey: null,
    apiKeyConfigured: false,
  },
}

/** Stores the settings for generated images until the page reloads, but generates no images. */
export const fakeImageService: Partial<HostService<"media">> = {
  imageGenerationSettings: () => ({ success: true, ...settings }),
  saveImageGenerationSettings(wanted) {
    // A field left out of the request falls back to its default, not to the value saved before.
    const enabled = wanted.openAiRelayEnabled ?? false
    const model = wanted.openAiRelayModel ?? "gpt-image-2"
    // Null while the relay is off, which clears the provider of the agents and the relay alike.
    const provider = enabled ? key : null
    // With the relay on and the model "gpt-image-2", the primary becomes
    // "tessro-openai-image/gpt-image-2". The fields not named here are carried over from the old
    // settings.
    settings = {
      ...settings,
      config: {
        primary: enabled ? `${key}/${model}` : null,
        fallbacks: [],
        timeoutMs: wanted.timeoutMs ?? null,
      },
      agents: settings.agents.map(agent => ({ ...agent, provider, configured: enabled })),
      openAiRelay: {
        ...{ enabled, model, providerKey: provider, apiKeyConfigured: enabled },
        baseUrl: wanted.openAiRelayBaseUrl ?? "",
      },
    }
    return { success: true, ...settings }
  },
  testImageGeneration: () => {
    throw new Error("The fake bridge makes no pictures.")
  },
}
