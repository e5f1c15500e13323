import { APICallError, JSONParseError, TypeValidationError } from "@ai-sdk/provider"
import {
  fromConnection,
  fromProxy,
  isPageOfProxy,
  notLedByProxy,
  refusedByProxy,
} from "./connection-errors.ts"
import {
  brokenCall,
  isPermanentError,
  neverFits,
  noSuchModel,
  noSuchPage,
  notTheKey,
  tooLong,
  transientError,
  withoutTools,
} from "./error-patterns.ts"
import { ErrorWithStatus200 } from "./error-with-status-200.ts"
import { isHosted } from "./hosted-services.ts"
import { maskSecrets } from "./mask-secrets.ts"
import { ModelError } from "./model.ts"
import { addressOf, answerText, errorText, isPage, pauseIn, pauseInWords } from "./parse-error.ts"

const longestQuote = 600

/** Says that the key isn't the reason, or users would create new ones in vain. */
const blockedError = (name: string) =>
  new ModelError(
    "other",
    `${name} could not be asked: a firewall on the way, or the service itself, blocks this network. The reason can be a ` +
      "company, a VPN or a country, and is not the API key.",
  )

const wrongAddress = (name: string, address: string) =>
  new ModelError(
    "other",
    /\/v\d/.test(address)
      ? `${name} did not answer as a model. Is its baseUrl right? ${address}`
      : `${name} did not answer as a model. Is its baseUrl right? Most end in /v1: ${address}`,
  )

export class CutReply extends Error {}

/** The request was accepted, but the reply broke off. */
const isCut = (error: unknown) =>
  error instanceof CutReply ||
  (APICallError.isInstance(error) && error.statusCode === 200) ||
  (error instanceof Error && /without a finish reason|terminated/.test(error.message))

const isUnreadable = (error: unknown) =>
  JSONParseError.isInstance(error) || TypeValidationError.isInstance(error)

type Exchange = {
  /** The provider's display name. */
  name: string
  url?: string
  secrets: string[]
  /** Set if the request was accepted. */
  headers?: Record<string, string>
  /** An environment variable whose name was sent as the key. */
  unsetVariable?: string
  model?: string
  /** What to do if the provider doesn't have the model. */
  adviceWhenGone?: string
  /**
   * Whether new images are most of the request. If it is too large, compaction wouldn't help, and would remove the
   * image that the user asks about.
   */
  isLargeByPicture?: boolean
}

/** Converts an error of the SDK to a message for the user, with API keys masked. */
export function toModelError(error: unknown, exchange: Exchange): ModelError {
  if (error instanceof ModelError) return error
  const { name, url, secrets, headers = {} } = exchange
  const quote = (text: string) => maskSecrets(text, secrets).trim().slice(0, longestQuote)
  const { cause } = Object(error) as { cause?: unknown }
  if (cause instanceof ErrorWithStatus200)
    return noSuchPage.test(cause.message)
      ? wrongAddress(name, addressOf(url, headers))
      : fromStream(cause, name, quote)
  if (isCut(error)) {
    const contentType = headers["content-type"]
    if (!contentType || contentType.includes("event-stream"))
      return new ModelError("cut", `${name} ended its reply before it was complete`)
    const address = addressOf(url, headers)
    if (isHosted(address) && contentType.includes("html")) return blockedError(name)
    return wrongAddress(name, address)
  }
  if (isUnreadable(error) || isUnreadable(cause)) {
    return new ModelError("other", `${name} sent a reply that cannot be read. Is its "api" right?`)
  }
  if (!APICallError.isInstance(error)) return fromStream(error, name, quote)
  if (error.statusCode === undefined) return fromConnection(error, name, error.url || url)
  const unreached = fromProxy(error, name)
  if (unreached) return unreached
  const refusal = maskSecrets(`${error.message} ${error.responseBody ?? ""}`, secrets)
  return Object.assign(fromAnswer(error, exchange, quote(answerText(error))), { refusal })
}

const kindOf = (status: number) => (status === 500 ? "faulty" : "busy")

/** Converts an error in the middle of a reply. */
function fromStream(error: unknown, name: string, quote: (text: string) => string): ModelError {
  const message = quote(error instanceof Error ? error.message : errorText(error))
  const { type, code, statusCode } = Object(error) as Record<string, unknown>
  const status = Number(statusCode ?? code)
  const about = `${type} ${code} ${message}`
  const text = message ? `${name} could not finish its reply: ${message}` : `${name} failed without a reason`
  // The message quotes the call, whose text could match the other patterns by chance.
  if (brokenCall.test(about)) return new ModelError("unfinished", text)
  if (status !== 429 && !/rate.?limit/i.test(about) && tooLong.test(message))
    return new ModelError("context", message)
  const mayPass = (status === 429 || status >= 500 || transientError.test(about)) && !isPermanentError(about)
  return new ModelError(mayPass ? kindOf(status) : "other", text, { retryAfter: pauseInWords(message) })
}

function fromAnswer(error: APICallError, exchange: Exchange, text: string): ModelError {
  const { name, model, unsetVariable, adviceWhenGone } = exchange
  const { statusCode = 0, responseHeaders = {}, responseBody = "" } = error
  const all = `${text} ${responseBody}`
  if (statusCode === 407) return refusedByProxy(name)
  if ((statusCode === 403 || statusCode >= 502) && isPageOfProxy(error))
    return notLedByProxy(name, statusCode)
  if (statusCode === 403 && isPage(responseBody) && isHosted(addressOf(error.url, responseHeaders)))
    return blockedError(name)
  if (responseBody.includes('"signin_url"'))
    return new ModelError(
      "other",
      `${name} wants you to sign in for this model: run "ollama signin" in a terminal.`,
    )
  if (
    statusCode === 401 ||
    (statusCode === 403 && !notTheKey.test(all)) ||
    (statusCode === 400 && /\bapi.?key\b/i.test(text))
  ) {
    return new ModelError(
      "refused",
      unsetVariable
        ? `The variable ${unsetVariable} is not set.`
        : `${name} refused the API key (${statusCode}): ${text}`,
    )
  }
  if (statusCode === 404 && (isPage(responseBody) || noSuchPage.test(text)))
    return wrongAddress(name, addressOf(exchange.url ?? error.url, responseHeaders))
  const answer = `${name} answered ${statusCode}: ${text}`
  if (brokenCall.test(all)) return new ModelError("unfinished", answer)
  if (statusCode === 413 && exchange.isLargeByPicture)
    return new ModelError("other", `${answer.replace(/\.$/, "")}. Send a smaller picture, or fewer at once.`)
  // The application recognises these messages and shows its own advice, so they stay unchanged. A rate limit for tokens
  // per minute reads alike, but is transient.
  if (statusCode === 413 || (tooLong.test(all) && (statusCode !== 429 || neverFits.test(text))))
    return new ModelError("context", text)
  if (withoutTools.test(text)) return new ModelError("no tools", answer)
  // Google suggests a retry even if the quota for the day is used up, or zero.
  if (isPermanentError(all)) return new ModelError("other", answer.replace(/\s*Please retry in \S+s\.?$/, ""))
  const retryAfter = pauseIn(responseHeaders) ?? pauseInWords(text)
  const mayPass = [408, 425, 429].includes(statusCode) || statusCode >= 500
  // Otherwise the address is wrong, or a local server has loaded no model.
  const namesModel = [404, 410].includes(statusCode) && model && text.includes(model)
  if (adviceWhenGone && !mayPass && (namesModel || noSuchModel.test(text))) {
    const words = text.replace(/[.。]$/, "")
    return new ModelError(
      "other",
      `${name} answered ${statusCode}: ${words}. If the model is gone, ${adviceWhenGone}`,
    )
  }
  return new ModelError(mayPass ? kindOf(statusCode) : "other", answer, { retryAfter })
}
