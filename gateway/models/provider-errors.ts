import { APICallError, JSONParseError, TypeValidationError } from "@ai-sdk/provider"
import { maskSecrets } from "./mask-secrets.ts"
import { ModelError } from "./model.ts"

const longestQuote = 600

/** How providers say that a request holds more than the model can take. */
const tooLong =
  /context[_ -]?length|maximum context|context (window|limit|size)|(prompt|input|request) is too long|too many (input )?tokens|token (count|limit).*exceed|exceeds? .*tokens|prompt too large|reduce the length/i

/** Many local models can only talk, and their server refuses a request that declares tools. */
const withoutTools = /support.{0,10} tools?\b|\btools? (is|are) not supported|enable-auto-tool-choice/i

export const silentError = () =>
  new ModelError("silent", "Model provider request timed out", { code: "upstream_timeout" })

export class CutReply extends Error {}

/** The request was accepted, and then the answer broke off. */
const isCut = (error: unknown) =>
  error instanceof CutReply ||
  (APICallError.isInstance(error) && error.statusCode === 200) ||
  (error instanceof Error && /without a finish reason|terminated/.test(error.message))

const isUnreadable = (error: unknown) =>
  JSONParseError.isInstance(error) || TypeValidationError.isInstance(error)

type Exchange = { provider: string; url?: string; secrets: string[]; contentType?: string }

/** Turns what a provider's package throws into a text for the user. A key never gets into it. */
export function toModelError(error: unknown, { provider, url, secrets, contentType }: Exchange): ModelError {
  if (error instanceof ModelError) return error
  const quote = (text: string) => maskSecrets(text, secrets).trim().slice(0, longestQuote)
  if (isCut(error)) {
    return contentType && !contentType.includes("event-stream")
      ? new ModelError(
          "other",
          `${provider} did not answer as a model. Is its baseUrl right? ${addressOf(url)}`,
        )
      : new ModelError("unreachable", `${provider} ended its reply before it was complete`)
  }
  if (isUnreadable(error)) {
    return new ModelError("other", `${provider} sent a reply that cannot be read. Is its "api" right?`)
  }
  if (!APICallError.isInstance(error)) {
    const message = quote(error instanceof Error ? error.message : messageIn(error))
    return new ModelError(
      tooLong.test(message) ? "context" : "other",
      message || `${provider} failed without a reason`,
    )
  }
  const { statusCode, responseHeaders = {} } = error
  const text = quote(messageOf(error))
  if (statusCode === undefined) {
    return new ModelError("unreachable", `${provider} could not be reached at ${hostOf(error.url || url)}`)
  }
  if (statusCode === 401 || statusCode === 403) {
    return new ModelError("refused", `${provider} refused the API key (${statusCode}): ${text}`)
  }
  // The application knows these texts and shows its own advice: they stay as they are. A limit of tokens in a
  // minute reads alike, and passes.
  if (statusCode !== 429 && tooLong.test(`${text} ${error.responseBody ?? ""}`))
    return new ModelError("context", text)
  const answer = `${provider} answered ${statusCode}: ${text}`
  if (withoutTools.test(text)) return new ModelError("no tools", answer)
  if (statusCode !== 429 && statusCode < 500) return new ModelError("other", answer)
  return new ModelError("busy", answer, { retryAfter: pauseIn(responseHeaders) })
}

/** The packages read the reason out of an answer in JSON. A plain text is one itself, a web page is none. */
function messageOf({ data, responseBody = "", message, url }: APICallError): string {
  if (data !== undefined) return message
  return responseBody && !/^\s*</.test(responseBody) ? responseBody : `${message} at ${addressOf(url)}`
}

/** Errors that come in the middle of a stream are plain objects of the provider. */
function messageIn(error: unknown): string {
  if (typeof error === "string") return error
  const { message, error: inner } = (error ?? {}) as { message?: unknown; error?: unknown }
  return typeof message === "string" ? message : inner ? messageIn(inner) : JSON.stringify(error ?? "")
}

/** Without a name and password that may stand in it. */
function addressOf(url = ""): string {
  if (!URL.canParse(url)) return url
  const { origin, pathname } = new URL(url)
  return origin + pathname
}

const hostOf = (url = "") => (URL.canParse(url) ? new URL(url).host : url || "its address")

/** Milliseconds that the provider asks to wait: it says so in seconds or as a date. */
function pauseIn(headers: Record<string, string>): number | undefined {
  const value = headers["retry-after"]
  if (!value) return undefined
  const seconds = Number(value)
  const pause = Number.isNaN(seconds) ? Date.parse(value) - Date.now() : seconds * 1000
  return Number.isNaN(pause) ? undefined : Math.max(0, pause)
}
