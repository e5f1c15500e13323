import { isHeaderValue } from "../../common/header-value.ts"
import type { KeyCheck, ValidateKeyRequest } from "../../common/host/providers.ts"
import { messageOf } from "../core/text-of.ts"
import { getProviderAccount } from "./accounts/account-records.ts"
import { azureBaseUrl } from "./gateway-files/base-url.ts"
import { checkAnthropicKey, checkGoogleKey, checkOpenAiKey, checkOpenRouterKey } from "./key-check/checks.ts"
import { getProviderConfig } from "./vendors.ts"

/**
 * Checks a key for an account, or for a vendor that has none yet. What the request leaves out comes from the account.
 */
export async function validateKey(request: ValidateKeyRequest): Promise<KeyCheck> {
  const { apiKey, options } = request
  const [accountId, vendorId, providerId] = [request.accountId, request.vendorId, request.providerId].map(
    text => (typeof text === "string" ? text.trim() : ""),
  )
  const id = accountId || vendorId || providerId
  if (!id || !apiKey) return { valid: false, error: "Invalid providers.validateKey payload" }
  const account = getProviderAccount(id)
  return validateApiKey(account?.vendorId || vendorId || providerId || id, apiKey, {
    baseUrl: options?.baseUrl || account?.baseUrl,
    apiProtocol: options?.apiProtocol || account?.apiProtocol,
  })
}

/**
 * Checks a key with a cheap request, and with a second one if the first says nothing about the key. The vendor's own
 * values replace missing `options`. Never rejects.
 */
export async function validateApiKey(
  vendorId: string,
  apiKey: string,
  options: ValidateKeyRequest["options"] = {},
): Promise<KeyCheck> {
  try {
    return vendorId === "ollama" ? { valid: true } : await checkKey(vendorId, apiKey.trim(), options)
  } catch (error) {
    return { valid: false, error: messageOf(error) }
  }
}

async function checkKey(
  vendorId: string,
  key: string,
  options: NonNullable<ValidateKeyRequest["options"]>,
): Promise<KeyCheck> {
  if (!key) return { valid: false, error: "API key is required" }
  if (!isHeaderValue(key)) {
    const error = "It contains a character that no key has. Copy it again."
    return { valid: false, authFailure: true, error }
  }
  const vendor = getProviderConfig(vendorId)
  const api = options.apiProtocol ?? vendor?.api
  const baseUrl = withoutSlashes(options.baseUrl) || vendor?.baseUrl
  if (!baseUrl) {
    return { valid: false, error: `Base URL is required for provider "${vendorId}" validation` }
  }
  const checked = { vendorId, key, baseUrl: azureBaseUrl(withoutSlashes(baseUrl), api) }
  const isVendorsOwn = baseUrl === vendor?.baseUrl && api === vendor.api
  if (vendorId === "openrouter" && isVendorsOwn) return checkOpenRouterKey(checked)
  if (api === "anthropic-messages") return checkAnthropicKey(checked)
  if (api === "google-generative-ai") return checkGoogleKey(checked)
  return checkOpenAiKey(checked, api === "openai-responses" ? api : "openai-completions")
}

const withoutSlashes = (address = "") => address.trim().replace(/\/+$/, "")
