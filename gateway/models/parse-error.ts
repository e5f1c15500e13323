import type { APICallError } from "@ai-sdk/provider"
import { isObject } from "../config/parse-json.ts"

/**
 * Returns the reason in an error response. The SDK finds it in most JSON. Plain text is the reason itself, a web page
 * isn't.
 */
export function errorReason({
  data,
  responseBody = "",
  message,
  url,
  responseHeaders,
}: APICallError): string {
  const parsed = parseResponse(responseBody)
  // OpenRouter's own message only says that there was an error.
  const { raw } = Object(Object(Object(parsed).error).metadata) as { raw?: unknown }
  if (message === "Provider returned error" && raw && typeof raw === "string" && !isWebPage(raw))
    return errorText(parseResponse(raw) ?? raw)
  if (data !== undefined) return message
  if (isObject(parsed)) return errorText(parsed)
  return responseBody && !isWebPage(responseBody)
    ? responseBody
    : `${message} at ${urlForDisplay(url, responseHeaders)}`
}

export const isWebPage = (text: string) => /^\s*</.test(text)

/** Returns an error's message. Errors in the middle of a stream are plain objects. Python's FastAPI writes `detail`. */
export function errorText(error: unknown): string {
  if (typeof error === "string") return error
  const { message, detail, error: inner = detail } = (error ?? {}) as Record<string, unknown>
  return typeof message === "string" ? message : inner ? errorText(inner) : JSON.stringify(error ?? "")
}

export function parseResponse(text = ""): unknown {
  try {
    // Vertex sends its errors in an array.
    return [JSON.parse(text)].flat()[0]
  } catch {
    return undefined
  }
}

/**
 * Returns a URL without its credentials and query. Responses through the application's own proxy, which the user
 * doesn't know of, name the real URL in a header.
 */
export function urlForDisplay(requestUrl = "", headers: Record<string, string> = {}): string {
  const url = headers["x-upstream-base-url"] ?? requestUrl
  if (!URL.canParse(url)) return url
  const { origin, pathname } = new URL(url)
  return origin + pathname
}

export const hostOf = (url = "") => (URL.canParse(url) ? new URL(url).host : url || "its address")

/** Returns the requested delay in milliseconds. `retry-after` holds seconds or a date. */
export function retryDelayInHeaders(headers: Record<string, string>): number | undefined {
  const exact = Number(headers["retry-after-ms"] || Number.NaN)
  if (exact >= 0) return exact
  const value = headers["retry-after"]
  if (!value) return undefined
  const seconds = Number(value)
  const pause = Number.isNaN(seconds) ? Date.parse(value) - Date.now() : seconds * 1000
  return Number.isNaN(pause) ? undefined : Math.max(0, pause)
}

const retryDelayPattern = /\b(?:try again|retry) (?:in|after) ((?:\d+(?:\.\d+)? ?(?:ms|[smh])[a-z]* ?)+)/i
const units: Record<string, number> = { ms: 1, s: 1000, m: 60_000, h: 3_600_000 }

/** Some providers name the delay only in their message: "Please try again in 7m12s." */
export function retryDelayInText(text: string): number | undefined {
  const [, delay] = retryDelayPattern.exec(text) ?? []
  const parts = delay?.toLowerCase().matchAll(/([\d.]+) ?(ms|[smh])/g)
  return parts && [...parts].reduce((sum, [, count, unit]) => sum + Number(count) * units[unit!]!, 0)
}
