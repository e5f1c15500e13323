import type { createOpenAICompatible } from "@ai-sdk/openai-compatible"
import { credentialFor } from "./credentials.ts"
import { hasLostAddress, missingAddressError } from "./missing-provider.ts"
import { ModelError } from "./model.ts"
import { createModelFetch } from "./model-fetch.ts"
import type { Quirks } from "./model-quirks.ts"
import { isOllama, ollamaFetch } from "./ollama/ollama-fetch.ts"
import type { ModelSettings } from "./resolve-model.ts"

/** The interface that the SDK's packages for all providers share. */
export type LanguageModel = ReturnType<ReturnType<typeof createOpenAICompatible>["chatModel"]>
export type CallOptions = Parameters<LanguageModel["doStream"]>[0]
export type StreamPart =
  Awaited<ReturnType<LanguageModel["doStream"]>>["stream"] extends ReadableStream<infer Part> ? Part : never

type Prepared = { model: LanguageModel; providerOptions?: CallOptions["providerOptions"] }

type Access = {
  settings: ModelSettings
  quirks: Quirks
  baseURL?: string
  secret?: string
  headers: Record<string, string>
  fetch: typeof fetch
}

/** The SDK requires a key. An endpoint that needs none ignores this one. */
const placeholderKey = "none"

const withVersion = (url: string) => (url.endsWith("/v1") ? url : `${url}/v1`)

async function openAICompatible({
  settings,
  quirks,
  secret,
  baseURL = "",
  ...access
}: Access): Promise<Prepared> {
  const { createOpenAICompatible } = await import("@ai-sdk/openai-compatible")
  const { provider: name, id } = settings
  const fetch = isOllama(settings) ? ollamaFetch(settings, access.fetch) : access.fetch
  const options = { ...access, fetch, name, baseURL, apiKey: secret, includeUsage: !quirks.has("noUsage") }
  const provider = createOpenAICompatible(options)
  return { model: provider.chatModel(id) }
}

async function openAIResponses({ settings, secret, ...access }: Access): Promise<Prepared> {
  const { createOpenAI } = await import("@ai-sdk/openai")
  const provider = createOpenAI({ ...access, apiKey: secret ?? placeholderKey })
  return { model: provider.responses(settings.id), providerOptions: { openai: { store: false } } }
}

/** Clients by the `api` of the settings, loaded on first use. */
const clients: Record<string, (access: Access) => Promise<Prepared>> = {
  "openai-completions": openAICompatible,
  ollama: access => openAICompatible({ ...access, baseURL: withVersion(access.baseURL!) }),
  "openai-responses": openAIResponses,
  "openai-codex-responses": openAIResponses,
  "anthropic-messages": async ({ settings, secret, baseURL, ...access }) => {
    const { createAnthropic } = await import("@ai-sdk/anthropic")
    const auth =
      settings.entry.authHeader && secret ? { authToken: secret } : { apiKey: secret ?? placeholderKey }
    const provider = createAnthropic({ ...access, baseURL: baseURL && withVersion(baseURL), ...auth })
    // Streams the arguments of tool calls. Otherwise a long call arrives in one piece after minutes of silence. Other
    // services don't know this option.
    const toolStreaming = !baseURL || URL.parse(baseURL)?.hostname === "api.anthropic.com"
    return { model: provider(settings.id), providerOptions: { anthropic: { toolStreaming } } }
  },
  "google-generative-ai": async ({ settings, secret, ...access }) => {
    const { createGoogleGenerativeAI } = await import("@ai-sdk/google")
    return { model: createGoogleGenerativeAI({ ...access, apiKey: secret ?? placeholderKey })(settings.id) }
  },
}

/** APIs without a default URL. */
const apisWithoutDefaultUrl = ["openai-completions", "ollama"]

/** Returns the type of API and its URL. Throws for settings that can never work. */
export function endpointOf({ name, entry }: ModelSettings): { api: string; baseURL?: string } {
  const { api = "openai-completions" } = entry
  const baseURL = entry.baseUrl?.trim().replace(/\/+$/, "") || undefined
  if (!Object.hasOwn(clients, api))
    throw new ModelError("other", `The "api" of the provider "${name}" is not supported: ${api}`)
  if (!baseURL && apisWithoutDefaultUrl.includes(api))
    throw new ModelError("other", `The provider "${name}" has no baseUrl`)
  if (hasLostAddress(baseURL)) throw missingAddressError(name)
  if (baseURL && !(/^https?:/i.test(baseURL) && URL.canParse(baseURL))) {
    const problem = `The baseUrl of the provider "${name}" is no address: ${baseURL}`
    throw new ModelError("other", `${problem}. It begins with http:// or https://`)
  }
  return { api, baseURL }
}

/** Creates a client for each request, since settings change. */
export async function prepareModel(
  settings: ModelSettings,
  quirks: Quirks,
  timeoutMs: number,
  onChunk: () => void,
): Promise<Prepared> {
  const { api, baseURL } = endpointOf(settings)
  const { authHeader, headers: own } = settings.entry
  const secret = await credentialFor(settings)
  const headers = { ...(authHeader && secret && { Authorization: `Bearer ${secret}` }), ...own }
  return await clients[api]!({
    settings,
    quirks,
    baseURL,
    secret,
    headers,
    fetch: createModelFetch(timeoutMs, onChunk),
  })
}
