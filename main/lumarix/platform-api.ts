import { platformSetting } from "./endpoints.ts"
import { getPlatformApiKey } from "./key-store.ts"
import { hideValues } from "./redact-values.ts"
import { sendToPlatform } from "./send.ts"

class LumarixApiKeyMissingError extends Error {
  override readonly name = "LumarixApiKeyMissingError"

  constructor() {
    super("No LumarixAI API key configured. The user must complete the API key gate first.")
  }
}

interface PlatformApiOptions extends Omit<RequestInit, "body"> {
  /** In place of the stored one. */
  apiKey?: string
  /** Stands between the platform's address and the path. */
  apiPrefix?: string
  /** An object is sent as JSON. */
  body?: unknown
}

/** A request with the user's key. Fails without one, before anything is sent, and answers whatever comes. */
export async function requestPlatformApi(
  path: string,
  { apiKey, apiPrefix = "prod-api", headers, body, ...options }: PlatformApiOptions = {},
): Promise<Response> {
  const key = apiKey ?? getPlatformApiKey()
  if (!key) throw new LumarixApiKeyMissingError()
  const url = joinPlatformUrl(platformSetting("baseUrl"), apiPrefix, path)
  return sendToPlatform(url, { ...options, headers: { "x-api-key": key, ...plain(headers) }, body })
}

/** What the platform answers to such a request. Any answer but a success is a failure. */
export async function requestPlatformApiJson(path: string, options?: PlatformApiOptions): Promise<unknown> {
  const response = await requestPlatformApi(path, options)
  if (response.ok) return response.json()
  const { status, statusText } = response
  const text = await response.text().catch(() => "")
  const key = options?.apiKey ?? getPlatformApiKey()
  throw new Error(`LumarixAI request failed (${status}): ${hideValues(text || statusText, [key])}`)
}

export function joinPlatformUrl(base: string, prefix: string, path: string): string {
  const parts = [base.replace(/\/+$/, ""), prefix.replace(/^\/+|\/+$/g, "")].filter(Boolean)
  return parts.join("/") + (path.startsWith("/") ? path : `/${path}`)
}

const plain = (headers: RequestInit["headers"]) => Object.fromEntries(new Headers(headers))
