import { z } from "zod"
import { isObject } from "../../config/parse-json.ts"
import { credentialFor, secretsOf, unsetVariable } from "../../models/credentials.ts"
import { endpointOf } from "../../models/language-model.ts"
import { ModelError } from "../../models/model.ts"
import { errorText, urlForDisplay } from "../../models/parse-error.ts"
import { toModelError } from "../../models/provider-errors.ts"
import type { ModelSettings } from "../../models/resolve-model.ts"
import { download, request } from "./http-request.ts"
import { detectImageType, type ImageType } from "./image-type.ts"

/** The id of the provider that stands for the image service that the user has configured. */
export const imageProviderId = "tessro-openai-image"

export type ImageRequest = { prompt: string; size?: string; count?: number }

export type Image = ImageType & { bytes: Buffer; revisedPrompt?: string }

type Limits = {
  /** Milliseconds for the whole call. */
  timeoutMs: number
  stop?: AbortSignal
  /** Returns the folders of all agents: a renewed sign-in token is written to each. */
  folders?: () => string[]
}

const responseSchema = z.object({
  data: z
    .array(
      z.object({
        b64_json: z.string().nullish(),
        url: z.string().nullish(),
        revised_prompt: z.string().nullish(),
      }),
    )
    .min(1),
})

/**
 * Generates images with one service. Doesn't read the current configuration, since the application's main process calls
 * it as well, through `gateway/plugin-sdk/`.
 */
export async function requestImages(
  service: ModelSettings,
  imageRequest: ImageRequest,
  limits: Limits,
): Promise<Image[]> {
  const name = service.provider === imageProviderId ? "The image service" : service.name
  const settings = { ...service, name }
  const timeoutSignal = AbortSignal.timeout(limits.timeoutMs)
  const signal = limits.stop ? AbortSignal.any([timeoutSignal, limits.stop]) : timeoutSignal
  const url = `${endpointOf(settings).baseURL ?? defaultBaseUrl(settings)}/images/generations`
  try {
    const response = await send(url, settings, imageRequest, signal, limits.folders)
    return await Promise.all(
      response.data.map(async ({ b64_json, url: link, revised_prompt }) => {
        const bytes = b64_json
          ? Buffer.from(b64_json.replace(/^data:[^,]*,/, ""), "base64")
          : await download(link ?? "", signal)
        const kind = detectImageType(bytes)
        if (!kind) throw new ModelError("other", `${name} sent something that is no picture`)
        return { ...kind, bytes, ...(revised_prompt && { revisedPrompt: revised_prompt }) }
      }),
    )
  } catch (error) {
    limits.stop?.throwIfAborted()
    if (timeoutSignal.aborted)
      throw new ModelError("silent", `${name} sent no picture within ${limits.timeoutMs / 1000} seconds`)
    const secrets = secretsOf(settings)
    throw toModelError(error, { name, url, secrets, unsetVariable: unsetVariable(settings) })
  }
}

/** Only OpenAI needs no URL in the settings. */
function defaultBaseUrl({ provider, name }: ModelSettings): string {
  if (/^openai(-codex)?$/.test(provider)) return "https://api.openai.com/v1"
  throw new ModelError("other", `The provider "${name}" has no baseUrl`)
}

async function send(
  url: string,
  settings: ModelSettings,
  { prompt, size, count = 1 }: ImageRequest,
  signal: AbortSignal,
  folders?: () => string[],
) {
  const headers = new Headers({ "content-type": "application/json" })
  const secret = await keyFor(settings, folders)
  if (secret) headers.set("authorization", `Bearer ${secret}`)
  for (const [name, value] of Object.entries(settings.entry.headers ?? {})) headers.set(name, value)
  // Some services reject a "response_format".
  const order = JSON.stringify({ model: settings.id, prompt, n: count, size })
  const response = await request(url, { method: "POST", headers, body: order, signal })
  const body: unknown = await response.json().catch(() => undefined)
  const parsed = responseSchema.safeParse(body)
  if (parsed.success) return parsed.data
  // Some services report errors with a success status.
  if (isObject(body) && body.error) throw new Error(errorText(body.error))
  const shownUrl = urlForDisplay(url, Object.fromEntries(response.headers))
  throw new ModelError(
    "other",
    `${settings.name} did not answer with a picture. Is its baseUrl right? ${shownUrl}`,
  )
}

/** A sign-in with OpenAI is stored under a provider of its own. */
async function keyFor(settings: ModelSettings, folders?: () => string[]) {
  const secret = await credentialFor(settings, Date.now(), folders)
  if (secret || settings.provider !== "openai") return secret
  return await credentialFor({ ...settings, provider: "openai-codex" }, Date.now(), folders)
}
