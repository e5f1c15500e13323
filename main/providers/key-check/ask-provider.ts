import { logger } from "../../core/logger.ts"
import { parseJsonObject } from "../../core/parse-json.ts"
import { proxyAwareFetch } from "../../network/proxy-aware-fetch.ts"
import { connectionFailure } from "../connection-failure.ts"
import {
  type ClassifiedResponse,
  classifyPage,
  classifyProbeResponse,
  classifyValidationResponse,
} from "./classify-response.ts"
import { isVendorUrl } from "./is-vendor-url.ts"

/** Returns the request for a key. Also called with a masked key, for the log. */
export type KeyedRequest = (key: string) => { url: string; headers: Record<string, string> }

/** Checks a key by reading something that any valid key may read. */
export async function askProvider(
  vendorId: string,
  key: string,
  requestFor: KeyedRequest,
): Promise<ClassifiedResponse> {
  return send(vendorId, key, requestFor, undefined, classifyValidationResponse)
}

/** Checks a key by prompting a model that doesn't exist. */
export async function probeProvider(
  vendorId: string,
  key: string,
  requestFor: KeyedRequest,
  prompt: object,
): Promise<ClassifiedResponse> {
  const probe: KeyedRequest = key => {
    const { url, headers } = requestFor(key)
    return { url, headers: { ...headers, "Content-Type": "application/json" } }
  }
  const body = JSON.stringify({ model: "validation-probe", ...prompt })
  return send(vendorId, key, probe, body, classifyProbeResponse)
}

async function send(
  vendorId: string,
  key: string,
  requestFor: KeyedRequest,
  body: string | undefined,
  classify: typeof classifyValidationResponse,
): Promise<ClassifiedResponse> {
  const method = body === undefined ? "GET" : "POST"
  const masked = maskKeyForLog(key)
  const shown = requestFor(masked)
  logger.info(
    `[tessro-validate] ${vendorId} request ${method} ${shown.url} headers=${JSON.stringify(shown.headers)}`,
  )
  const { url, headers } = requestFor(key)
  let response: Response
  try {
    response = await proxyAwareFetch(url, { method, headers, body })
  } catch (error) {
    return { valid: false, error: `Connection error: ${connectionFailure(error)}` }
  }
  logger.info(`[tessro-validate] ${vendorId} HTTP ${response.status}`)
  const text = await response.text().catch(() => "")
  const page = /^\s*</.test(text) ? classifyPage(response.status, isVendorUrl(url)) : undefined
  const { origin } = new URL(response.url || url)
  // `fetch` sends no `Authorization` to another origin, not even from "http:" to "https:", so the key would look wrong.
  if (!page && origin !== new URL(url).origin) {
    return { valid: false, error: `The server redirects to ${origin}. Use that in the base URL.` }
  }
  const result = page ?? classify(response.status, parseJsonObject(text))
  // Some providers repeat the rejected key in their error.
  return result.error && key.length > maxShortKeyLength
    ? { ...result, error: result.error.replaceAll(key, masked) }
    : result
}

const maxShortKeyLength = 8

/** Unlike `maskKey`, hides the key's length. */
function maskKeyForLog(key: string): string {
  return key.length > maxShortKeyLength ? `${key.slice(0, 4)}***${key.slice(-4)}` : `${key.slice(0, 2)}***`
}
