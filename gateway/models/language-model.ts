import type { createOpenAICompatible } from "@ai-sdk/openai-compatible"
import { credentialFor } from "./credentials.ts"
import { ModelError } from "./model.ts"
import { patientFetch } from "./patient-fetch.ts"
import type { ModelSettings } from "./resolve.ts"

/** What the packages of all providers have in common. */
export type LanguageModel = ReturnType<ReturnType<typeof createOpenAICompatible>["chatModel"]>
export type CallOptions = Parameters<LanguageModel["doStream"]>[0]
export type StreamPart =
  Awaited<ReturnType<LanguageModel["doStream"]>>["stream"] extends ReadableStream<infer Part> ? Part : never

type Prepared = { model: LanguageModel; providerOptions?: CallOptions["providerOptions"] }

/** The packages refuse to work without a key; an endpoint that needs none ignores this one. */
const noKey = "none"

/** The client of a provider, loaded when it is first needed. Made anew for each request: settings change. */
export async function prepareModel(settings: ModelSettings, silence: number): Promise<Prepared> {
  const { provider: name, id, entry } = settings
  const { api = "openai-completions", authHeader } = entry
  const secret = credentialFor(settings)
  const baseURL = entry.baseUrl?.trim().replace(/\/+$/, "") || undefined
  if (baseURL && !URL.canParse(baseURL))
    throw new ModelError("other", `The baseUrl of the provider "${name}" is no address: ${baseURL}`)
  const headers = { ...(authHeader && secret && { Authorization: `Bearer ${secret}` }), ...entry.headers }
  const common = { baseURL, headers, fetch: patientFetch(silence) }

  switch (api) {
    case "openai-completions":
    case "ollama": {
      if (!baseURL) throw new ModelError("other", `The provider "${name}" has no baseUrl`)
      const { createOpenAICompatible } = await import("@ai-sdk/openai-compatible")
      const url = api === "ollama" ? withVersion(baseURL) : baseURL
      const provider = createOpenAICompatible({
        ...common,
        name,
        baseURL: url,
        apiKey: secret,
        includeUsage: true,
      })
      return { model: provider.chatModel(id) }
    }
    case "openai-responses":
    case "openai-codex-responses": {
      const { createOpenAI } = await import("@ai-sdk/openai")
      const provider = createOpenAI({ ...common, apiKey: secret ?? noKey })
      return { model: provider.responses(id), providerOptions: { openai: { store: false } } }
    }
    case "anthropic-messages": {
      const { createAnthropic } = await import("@ai-sdk/anthropic")
      const auth = authHeader && secret ? { authToken: secret } : { apiKey: secret ?? noKey }
      const provider = createAnthropic({ ...common, baseURL: baseURL && withVersion(baseURL), ...auth })
      return { model: provider(id), providerOptions: { anthropic: { toolStreaming: false } } }
    }
    case "google-generative-ai": {
      const { createGoogleGenerativeAI } = await import("@ai-sdk/google")
      return { model: createGoogleGenerativeAI({ ...common, apiKey: secret ?? noKey })(id) }
    }
    default:
      throw new ModelError("other", `${api} is not supported by this gateway`)
  }
}

const withVersion = (url: string) => (url.endsWith("/v1") ? url : `${url}/v1`)
