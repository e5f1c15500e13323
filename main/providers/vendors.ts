import type { GatewayApiProtocol, ProviderAuthMode, ProviderVendor } from "../../common/provider-account.ts"
import { oauthClientId, vendorUrl } from "./endpoints.ts"
import { userEnvironment } from "./user-environment.ts"

/**
 * Returns the vendors that the application knows, in the order in which the page offers them. Some names add the
 * vendor's models, which are better known.
 */
export function listProviderVendors(): ProviderVendor[] {
  return [
    vendor("anthropic", "Anthropic", "anthropic-messages", {
      envVar: "ANTHROPIC_API_KEY",
      defaultModelId: "claude-opus-4-7",
      apiKeyUrl: "https://console.anthropic.com/settings/keys",
    }),
    vendor("openai", "OpenAI", "openai-responses", {
      envVar: "OPENAI_API_KEY",
      defaultModelId: "gpt-5.5",
      apiKeyUrl: "https://platform.openai.com/api-keys",
      canSignIn: oauthClientId("openai") !== "",
    }),
    vendor("google", "Google", "google-generative-ai", {
      envVar: "GEMINI_API_KEY",
      defaultModelId: "gemini-flash-latest",
      apiKeyUrl: "https://aistudio.google.com/apikey",
    }),
    vendor("openrouter", "OpenRouter", "openai-completions", {
      envVar: "OPENROUTER_API_KEY",
      defaultModelId: "openrouter/auto",
      apiKeyUrl: "https://openrouter.ai/keys",
    }),
    vendor("ark", "Volcengine Ark (Doubao 豆包)", "openai-completions", {
      envVar: "ARK_API_KEY",
      codePlan: { baseUrl: vendorUrl("arkCoding"), modelId: "ark-code-latest" },
    }),
    vendor("moonshot", "Moonshot Kimi (CN)", "openai-completions", { envVar: "MOONSHOT_API_KEY" }),
    vendor("moonshot-global", "Moonshot Kimi (Global)", "openai-completions", { envVar: "MOONSHOT_API_KEY" }),
    vendor("siliconflow", "SiliconFlow", "openai-completions", { envVar: "SILICONFLOW_API_KEY" }),
    vendor("deepseek", "DeepSeek", "openai-completions", {
      envVar: "DEEPSEEK_API_KEY",
      defaultModelId: "deepseek-v4-flash",
      apiKeyUrl: "https://platform.deepseek.com/api_keys",
    }),
    miniMax("minimax-portal", "MiniMax (Global)"),
    miniMax("minimax-portal-cn", "MiniMax (CN)"),
    vendor("modelstudio", "Model Studio (Qwen 千问)", "openai-completions", {
      envVar: "DASHSCOPE_API_KEY",
      defaultModelId: "qwen-plus",
    }),
    vendor("ollama", "Ollama", undefined, { defaultAuthMode: "local", modelIdPlaceholder: "qwen3:8b" }),
  ]
}

type VendorEndpoint = Parameters<typeof vendorUrl>[0]

function vendor(
  id: VendorEndpoint,
  name: string,
  api: GatewayApiProtocol | undefined,
  fields: Partial<ProviderVendor>,
): ProviderVendor {
  const providerConfig = { baseUrl: vendorUrl(id), api, apiKeyEnv: fields.envVar }
  const hasKeyInEnvironment = Boolean(userEnvironment[fields.envVar ?? ""])
  return { id, name, canSignIn: false, providerConfig, hasKeyInEnvironment, ...fields }
}

function miniMax(id: "minimax-portal" | "minimax-portal-cn", name: string): ProviderVendor {
  return vendor(id, name, "anthropic-messages", {
    defaultModelId: "MiniMax-M2.7",
    defaultAuthMode: "oauth_device",
    canSignIn: oauthClientId("minimax") !== "",
    providerConfig: { baseUrl: `${vendorUrl(id)}/anthropic`, api: "anthropic-messages" },
  })
}

/** Vendors that only the gateway knows. It gets a key that is stored under such an id in this variable. */
const otherEnvVars: Record<string, string> = {
  groq: "GROQ_API_KEY",
  deepgram: "DEEPGRAM_API_KEY",
  cerebras: "CEREBRAS_API_KEY",
  xai: "XAI_API_KEY",
  mistral: "MISTRAL_API_KEY",
}

export function getProviderRegistryEntry(id: string): ProviderVendor | undefined {
  return listProviderVendors().find(entry => entry.id === id)
}

export const getProviderConfig = (id: string) => getProviderRegistryEntry(id)?.providerConfig

export const getProviderDefaultModel = (id: string) => getProviderRegistryEntry(id)?.defaultModelId

export function getProviderEnvVar(id: string): string | undefined {
  return (
    getProviderRegistryEntry(id)?.envVar ?? (Object.hasOwn(otherEnvVars, id) ? otherEnvVars[id] : undefined)
  )
}

/** Returns the ids of all vendors whose key has an environment variable. */
export function listProviderEnvVars(): string[] {
  const known = listProviderVendors().filter(({ envVar }) => envVar)
  return [...known.map(({ id }) => id), ...Object.keys(otherEnvVars)]
}

export function getDefaultAuthMode(vendorId: string): ProviderAuthMode {
  return getProviderRegistryEntry(vendorId)?.defaultAuthMode ?? "api_key"
}
