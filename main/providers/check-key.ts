import type { KeyCheck, ValidateKeyRequest } from "../../common/host/providers.ts"
import { messageOf } from "../core/text-of.ts"
import { checkAnthropicKey, checkGoogleKey, checkOpenAiKey, checkOpenRouterKey } from "./key-check/checks.ts"
import { getProviderConfig } from "./registry.ts"

/**
 * Tries a key with one cheap request. `options` hold what the user or the account says; the vendor's own values stand
 * in for what is missing. Never fails.
 */
export async function validateApiKey(
  vendorId: string,
  apiKey: string,
  options: ValidateKeyRequest["options"] = {},
): Promise<KeyCheck> {
  if (vendorId === "ollama") return { valid: true }
  const key = apiKey.trim()
  if (!key) return { valid: false, error: "API key is required" }

  const vendor = getProviderConfig(vendorId)
  const api = options.apiProtocol ?? vendor?.api
  const baseUrl = withoutSlashes(options.baseUrl) || vendor?.baseUrl
  if (!baseUrl) {
    return { valid: false, error: `Base URL is required for provider "${vendorId}" validation` }
  }
  const checked = { vendorId, key, address: withoutSlashes(baseUrl) }
  const isVendorsOwn = baseUrl === vendor?.baseUrl && api === vendor.api
  try {
    if (vendorId === "openrouter" && isVendorsOwn) return await checkOpenRouterKey(checked)
    if (api === "anthropic-messages") return await checkAnthropicKey(checked)
    if (api === "google-generative-ai") return await checkGoogleKey(checked)
    return await checkOpenAiKey(checked, api === "openai-responses" ? api : "openai-completions")
  } catch (error) {
    return { valid: false, error: messageOf(error) }
  }
}

const withoutSlashes = (address = "") => address.trim().replace(/\/+$/, "")
