import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { setAt, valueAt } from "../../gateway/config/object-path.ts"
import { enablePluginEntry, removePluginRegistrations } from "../../gateway/plugins/catalog/registrations.ts"
import { vendorUrl } from "../endpoints.ts"
import { modelRefOf } from "./agent-files.ts"
import { removeApiKeyFromAuthProfiles, saveApiKeyToAuthProfiles } from "./auth-profiles.ts"
import { defaultModelEntry } from "./model-entries.ts"
import { providerEntries } from "./provider-entry.ts"

/** The provider that generates images at a URL of the user's choice. It has no account. */
export const imageRelayKey = "tessro-openai-image"

const defaultImageModel = "gpt-image-2"

export interface ImageRelaySettings {
  enabled: boolean
  baseUrl?: string
  imageModelIds?: string[]
  apiKey?: string
}

export interface ImageRelayState {
  enabled: boolean
  baseUrl: string
  providerKey?: string
}

export async function syncImageGenerationRelay(settings: ImageRelaySettings): Promise<void> {
  const apiKey = settings.apiKey?.trim()
  await updateGatewayConfigRaw(settings.enabled ? config => enableRelay(config, settings) : disableRelay)
  if (!settings.enabled) await removeApiKeyFromAuthProfiles(imageRelayKey)
  if (apiKey) await saveApiKeyToAuthProfiles(imageRelayKey, apiKey)
}

function enableRelay(config: JsonObject, { baseUrl = "", imageModelIds = [] }: ImageRelaySettings): void {
  const address = baseUrl.trim().replace(/\/+$/, "")
  if (!address) throw new Error("OpenAI-compatible relay base URL is required")
  const ids = [...new Set(imageModelIds.map(id => id.trim()).filter(Boolean))]
  const stored = providerEntries(config)[imageRelayKey]
  const entry = {
    ...(isPlainObject(stored) ? stored : {}),
    baseUrl: address.endsWith("/v1") ? address : `${address}/v1`,
    api: "openai-completions",
    models: (ids.length ? ids : [defaultImageModel]).map(id => defaultModelEntry(id)),
    request: { allowPrivateNetwork: true },
  }
  setAt(config, "models.providers", { ...providerEntries(config), [imageRelayKey]: entry })
  enablePluginEntry(config, imageRelayKey)
}

function disableRelay(config: JsonObject): void {
  delete providerEntries(config)[imageRelayKey]
  const defaults = valueAt(config, "agents.defaults")
  if (isPlainObject(defaults)) {
    const model = modelRefOf(defaults.imageGenerationModel)?.toLowerCase()
    if (model?.startsWith(`${imageRelayKey}/`)) delete defaults.imageGenerationModel
  }
  removePluginRegistrations(config, [imageRelayKey])
}

/** Returns the relay, or else an OpenAI account with another base URL than OpenAI's. */
export function getImageRelayState(config: JsonObject): ImageRelayState {
  for (const providerKey of [imageRelayKey, "openai"]) {
    const entry = providerEntries(config)[providerKey]
    const baseUrl = isPlainObject(entry) && typeof entry.baseUrl === "string" ? entry.baseUrl.trim() : ""
    const isVendorsOwn = providerKey === "openai" && baseUrl === vendorUrl("openai")
    if (baseUrl && !isVendorsOwn) return { enabled: true, baseUrl, providerKey }
  }
  return { enabled: false, baseUrl: "" }
}
