import { platformSetting } from "./endpoints.ts"
import { getPlatformApiKey } from "./key-store.ts"
import { maskKnownSecrets } from "./mask-known-secrets.ts"
import { sendToPlatform } from "./send-to-platform.ts"

class LumarixApiKeyMissingError extends Error {
  override readonly name = "LumarixApiKeyMissingError"

  constructor() {
    super("No LumarixAI API key configured. The user must complete the API key gate first.")
  }
}

interface PlatformApiOptions extends Omit<RequestInit, "body"> {
  /** Used instead of the stored key. */
  apiKey?: string
  /** The part of the URL between the platform's base URL and the path. */
  apiPrefix?: string
  /** Objects are sent as JSON. */
  body?: unknown
}

/**
 * Sends a request with the user's key. Throws before sending anything if there is no key. Returns any response, even an
 * error.
 */
export async function requestPlatformApi(
  path: string,
  { apiKey, apiPrefix = "prod-api", headers, body, ...options }: PlatformApiOptions = {},
): Promise<Response> {
  const key = apiKey ?? getPlatformApiKey()
  if (!key) throw new LumarixApiKeyMissingError()
  const url = joinPlatformUrl(platformSetting("baseUrl"), apiPrefix, path)
  return sendToPlatform(url, { ...options, headers: { "x-api-key": key, ...plain(headers) }, body })
}

/** Like `requestPlatformApi`, but returns the response's JSON, and throws unless the request succeeded. */
export async function requestPlatformApiJson(path: string, options?: PlatformApiOptions): Promise<unknown> {
  const response = await requestPlatformApi(path, options)
  if (response.ok) return response.json()
  const { status, statusText } = response
  const text = await response.text().catch(() => "")
  const key = options?.apiKey ?? getPlatformApiKey()
  throw new Error(`LumarixAI request failed (${status}): ${maskKnownSecrets(text || statusText, [key])}`)
}

export function joinPlatformUrl(base: string, prefix: string, path: string): string {
  const parts = [base.replace(/\/+$/, ""), prefix.replace(/^\/+|\/+$/g, "")].filter(Boolean)
  return parts.join("/") + (path.startsWith("/") ? path : `/${path}`)
}

const plain = (headers: RequestInit["headers"]) => Object.fromEntries(new Headers(headers))
