import type { ImageGenerationSettings, SaveImageGenerationSettings } from "../../../common/host/media.ts"
import { isWebUrl } from "../../core/is-web-url.ts"

const defaultModel = "gpt-image-2"

/** The values of the fields. A stored key is never among them. */
export interface ImageForm {
  baseUrl: string
  model: string
  apiKey: string
  timeout: string
}

export const emptyForm: ImageForm = { baseUrl: "", model: defaultModel, apiKey: "", timeout: "180000" }

export const formOf = ({ config, openAiRelay }: ImageGenerationSettings): ImageForm => ({
  baseUrl: openAiRelay.baseUrl,
  model: openAiRelay.model || defaultModel,
  apiKey: "",
  timeout: config.timeoutMs === null ? emptyForm.timeout : String(config.timeoutMs),
})

/** Returns whole milliseconds, or null for an empty field, which leaves the timeout to the gateway. */
const timeoutOf = ({ timeout }: ImageForm) => (timeout.trim() ? Math.trunc(Number(timeout)) : null)

export function hasChanged(form: ImageForm, { config, openAiRelay }: ImageGenerationSettings): boolean {
  return (
    timeoutOf(form) !== config.timeoutMs ||
    form.baseUrl.trim() !== openAiRelay.baseUrl.trim() ||
    form.model.trim() !== openAiRelay.model.trim() ||
    form.apiKey.trim() !== ""
  )
}

export const isConfigured = ({ config, openAiRelay }: ImageGenerationSettings) =>
  openAiRelay.enabled || Boolean(openAiRelay.baseUrl.trim() || config.primary?.trim())

/** Whether a key is stored for the service itself. The key of an OpenAI account is another one. */
export const hasOwnKey = ({ openAiRelay }: ImageGenerationSettings) =>
  openAiRelay.apiKeyConfigured && openAiRelay.providerKey !== "openai"

/** Returns the error that keeps the form from being saved, as the key of its text under `imageGeneration.errors`. */
export function findFault(form: ImageForm, settings: ImageGenerationSettings) {
  const timeout = timeoutOf(form)
  if (timeout !== null && !(Number.isFinite(timeout) && timeout > 0)) return "invalidTimeout"
  if (!form.baseUrl.trim()) return "relayBaseUrlRequired"
  if (!isWebUrl(form.baseUrl)) return "relayBaseUrlInvalid"
  if (!form.model.trim()) return "relayModelRequired"
  if (form.model.includes("/")) return "relayModelInvalid"
  if (!form.apiKey.trim() && !hasOwnKey(settings)) return "relayApiKeyRequired"
  return undefined
}

export const fieldOfFault = {
  invalidTimeout: "timeout",
  relayBaseUrlRequired: "baseUrl",
  relayBaseUrlInvalid: "baseUrl",
  relayModelRequired: "model",
  relayModelInvalid: "model",
  relayApiKeyRequired: "apiKey",
} as const

export function toPayload(form: ImageForm): SaveImageGenerationSettings {
  const apiKey = form.apiKey.trim()
  return {
    timeoutMs: timeoutOf(form),
    openAiRelayEnabled: true,
    openAiRelayBaseUrl: form.baseUrl.trim(),
    openAiRelayModel: form.model.trim(),
    ...(apiKey && { openAiRelayApiKey: apiKey }),
  }
}

/** Replaces what was sent with what was stored. A field that has changed during the request keeps its text. */
export function afterSave(now: ImageForm, sent: ImageForm, saved: ImageGenerationSettings): ImageForm {
  const next = { ...formOf(saved), timeout: sent.timeout }
  const keep = (field: keyof ImageForm) => (now[field] === sent[field] ? next[field] : now[field])
  return { baseUrl: keep("baseUrl"), model: keep("model"), apiKey: keep("apiKey"), timeout: keep("timeout") }
}
