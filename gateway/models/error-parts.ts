import type { APICallError } from "@ai-sdk/provider"
import { isObject } from "../config/parse.ts"

/** The packages read the reason out of most answers in JSON. A plain text is one itself, a web page is none. */
export function answerText({ data, responseBody = "", message, url, responseHeaders }: APICallError): string {
  const answer = parseAnswer(responseBody)
  // OpenRouter's own words only say that there was an error.
  const { raw } = Object(Object(Object(answer).error).metadata) as { raw?: unknown }
  if (message === "Provider returned error" && raw && typeof raw === "string" && !isPage(raw))
    return errorText(parseAnswer(raw) ?? raw)
  if (data !== undefined) return message
  if (isObject(answer)) return errorText(answer)
  return responseBody && !isPage(responseBody)
    ? responseBody
    : `${message} at ${addressOf(url, responseHeaders)}`
}

export const isPage = (text: string) => /^\s*</.test(text)

/** Errors that come in the middle of a stream are plain objects of the provider. */
export function errorText(error: unknown): string {
  if (typeof error === "string") return error
  const { message, error: inner } = (error ?? {}) as { message?: unknown; error?: unknown }
  return typeof message === "string" ? message : inner ? errorText(inner) : JSON.stringify(error ?? "")
}

export function parseAnswer(text = ""): unknown {
  try {
    // Vertex sends its errors in a list.
    return [JSON.parse(text)].flat()[0]
  } catch {
    return undefined
  }
}

/**
 * Without a name and password that may stand in it. The application's own proxy, which the user knows nothing of, names
 * in the headers of an answer the address that it was for.
 */
export function addressOf(asked = "", headers: Record<string, string> = {}): string {
  const url = headers["x-upstream-base-url"] ?? asked
  if (!URL.canParse(url)) return url
  const { origin, pathname } = new URL(url)
  return origin + pathname
}

export const hostOf = (url = "") => (URL.canParse(url) ? new URL(url).host : url || "its address")

/** Milliseconds that the provider asks to wait: it says so in seconds or as a date. */
export function pauseIn(headers: Record<string, string>): number | undefined {
  const exact = Number(headers["retry-after-ms"] || Number.NaN)
  if (exact >= 0) return exact
  const value = headers["retry-after"]
  if (!value) return undefined
  const seconds = Number(value)
  const pause = Number.isNaN(seconds) ? Date.parse(value) - Date.now() : seconds * 1000
  return Number.isNaN(pause) ? undefined : Math.max(0, pause)
}

const pauseWords = /\b(?:try again|retry) (?:in|after) ((?:\d+(?:\.\d+)? ?(?:ms|[smh])[a-z]* ?)+)/i
const units: Record<string, number> = { ms: 1, s: 1000, m: 60_000, h: 3_600_000 }

/** Some say it in their text alone: "Please try again in 7m12s." */
export function pauseInWords(text: string): number | undefined {
  const [, told] = pauseWords.exec(text) ?? []
  const parts = told?.toLowerCase().matchAll(/([\d.]+) ?(ms|[smh])/g)
  return parts && [...parts].reduce((sum, [, count, unit]) => sum + Number(count) * units[unit!]!, 0)
}
