import { APICallError, JSONParseError, TypeValidationError } from "@ai-sdk/provider"
import {
  fromConnection,
  fromProxy,
  isPageOfProxy,
  notForwardedError,
  proxyLoginError,
} from "./connection-errors.ts"
import {
  brokenCall,
  isPermanentError,
  loadingModel,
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
import {
  errorReason,
  errorText,
  isWebPage,
  retryDelayInHeaders,
  retryDelayInText,
  urlForDisplay,
} from "./parse-error.ts"

const maxQuoteLength = 600

/**
 * Returns the error for a request that a firewall blocks. Says that the key isn't the reason, or users would create new
 * ones in vain.
 */
const blockedError = (name: string) =>
  new ModelError(
    "other",
    `${name} could not be asked: a firewall on the way, or the service itself, blocks this network. The reason can ` +
      "be a company, a VPN or a country, and is not the API key.",
  )

const wrongBaseUrlError = (name: string, address: string) =>
  new ModelError(
    "other",
    /\/v\d/.test(address)
      ? `${name} did not answer as a model. Is its baseUrl right? ${address}`
      : `${name} did not answer as a model. Is its baseUrl right? Most end in /v1: ${address}`,
  )

export class InterruptedReply extends Error {}

/** The request was accepted, but the reply broke off. */
const isInterrupted = (error: unknown) =>
  APICallError.isInstance(error)
    ? error.statusCode === 200
    : error instanceof InterruptedReply ||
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
  isLargeByImage?: boolean
}

/** Converts an error of the SDK to a message for the user, with API keys masked. */
export function toModelError(error: unknown, exchange: Exchange): ModelError {
  if (error instanceof ModelError) return error
  const { name, url, secrets, headers = {} } = exchange
  const quote = (text: string) => maskSecrets(text, secrets).trim().slice(0, maxQuoteLength)
  const { cause } = Object(error) as { cause?: unknown }
  if (cause instanceof ErrorWithStatus200)
    return noSuchPage.test(cause.message)
      ? wrongBaseUrlError(name, urlForDisplay(url, headers))
      : fromStream(cause, name, quote)
  if (isInterrupted(error)) {
    const contentType = headers["content-type"]
    if (!contentType || contentType.includes("event-stream"))
      return new ModelError("cut", `${name} ended its reply before it was complete`)
    const address = urlForDisplay(url, headers)
    if (isHosted(address) && contentType.includes("html")) return blockedError(name)
    return wrongBaseUrlError(name, address)
  }
  if (isUnreadable(error) || isUnreadable(cause)) {
    return new ModelError("other", `${name} sent a reply that cannot be read. Is its protocol ("api") right?`)
  }
  if (!APICallError.isInstance(error)) return fromStream(error, name, quote)
  if (error.statusCode === undefined) return fromConnection(error, name, error.url || url)
  const proxyError = fromProxy(error, name)
  if (proxyError) return proxyError
  const refusal = maskSecrets(`${error.message} ${error.responseBody ?? ""}`, secrets)
  return Object.assign(fromResponse(error, exchange, quote(errorReason(error))), { refusal })
}

/** Returns the kind of a transient error. Text Generation Inference uses the status 424 for errors of its model. */
const kindOf = (status: number, reason: string) =>
  [424, 500].includes(status) && !loadingModel.test(reason) ? "faulty" : "busy"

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
  const isTransient =
    (status === 429 || status >= 500 || transientError.test(about)) && !isPermanentError(about)
  return new ModelError(isTransient ? kindOf(status, message) : "other", text, {
    retryAfterMs: retryDelayInText(message),
  })
}

type Rejection = Exchange & {
  error: APICallError
  status: number
  headers: Record<string, string>
  body: string
  /** The provider's reason, with API keys masked. */
  reason: string
  /** The reason and the body, which may contain an error code. */
  details: string
  /** Tells the user the status and the reason. */
  message: string
}

type Rule = { matches: (rejection: Rejection) => unknown; toError: (rejection: Rejection) => ModelError }

/** The first rule that matches decides. Many responses would also match a later one, which is less exact. */
const rules: Rule[] = [
  {
    matches: ({ status }) => status === 407,
    toError: ({ name }) => proxyLoginError(name),
  },
  {
    matches: ({ status, error }) => (status === 403 || status >= 502) && isPageOfProxy(error),
    toError: ({ name, status }) => notForwardedError(name, status),
  },
  {
    matches: ({ status, body, error, headers }) =>
      status === 403 && isWebPage(body) && isHosted(urlForDisplay(error.url, headers)),
    toError: ({ name }) => blockedError(name),
  },
  {
    matches: ({ body }) => body.includes('"signin_url"'),
    toError: ({ name }) =>
      new ModelError(
        "other",
        `${name} wants you to sign in for this model: run "ollama signin" in a terminal.`,
      ),
  },
  {
    matches: ({ status, reason, details }) =>
      status === 401 ||
      (status === 403 && !notTheKey.test(details)) ||
      (status === 400 && /\bapi.?key\b/i.test(reason)),
    toError: ({ name, status, reason, unsetVariable }) =>
      new ModelError(
        "refused",
        unsetVariable
          ? `The variable ${unsetVariable} is not set.`
          : `${name} refused the API key (${status}): ${reason}`,
      ),
  },
  {
    matches: ({ status, body, reason }) => status === 404 && (isWebPage(body) || noSuchPage.test(reason)),
    toError: ({ name, url, error, headers }) =>
      wrongBaseUrlError(name, urlForDisplay(url ?? error.url, headers)),
  },
  {
    // The response quotes the call, whose text could match the later patterns by chance.
    matches: ({ details }) => brokenCall.test(details),
    toError: ({ message }) => new ModelError("unfinished", message),
  },
  {
    matches: ({ status, isLargeByImage }) => status === 413 && isLargeByImage,
    toError: ({ message }) =>
      new ModelError("other", `${message.replace(/\.$/, "")}. Send a smaller picture, or fewer at once.`),
  },
  {
    // A rate limit for tokens per minute reads alike, but is transient.
    matches: ({ status, reason, details }) =>
      status === 413 || (tooLong.test(details) && (status !== 429 || neverFits.test(reason))),
    // The page recognises these reasons (`isContextOverflowError`) and shows its own advice, so they stay unchanged.
    toError: ({ reason }) => new ModelError("context", reason),
  },
  {
    matches: ({ reason }) => withoutTools.test(reason),
    toError: ({ message }) => new ModelError("no tools", message),
  },
  {
    matches: ({ details }) => isPermanentError(details),
    // Google suggests a retry even if the quota for the day is used up, or zero.
    toError: ({ message }) => new ModelError("other", message.replace(/\s*Please retry in \S+s\.?$/, "")),
  },
  {
    // 501 isn't transient: it means that the server doesn't support the request at all.
    matches: ({ status }) => [408, 424, 425, 429].includes(status) || (status >= 500 && status !== 501),
    toError: ({ status, message, headers, reason }) =>
      new ModelError(kindOf(status, reason), message, {
        retryAfterMs: retryDelayInHeaders(headers) ?? retryDelayInText(reason),
      }),
  },
  {
    // A 404 that doesn't name the model means a wrong address, or a local server that has loaded no model.
    matches: ({ status, reason, model, adviceWhenGone }) =>
      adviceWhenGone &&
      (([404, 410].includes(status) && model && reason.includes(model)) || noSuchModel.test(reason)),
    toError: ({ name, status, reason, adviceWhenGone }) => {
      const text = reason.replace(/[.。]$/, "")
      return new ModelError(
        "other",
        `${name} answered ${status}: ${text}. If the model is gone, ${adviceWhenGone}`,
      )
    },
  },
  {
    matches: () => true,
    toError: ({ message }) => new ModelError("other", message),
  },
]

/** Converts the response to a request that the provider rejected. */
function fromResponse(error: APICallError, exchange: Exchange, reason: string): ModelError {
  const { statusCode: status = 0, responseHeaders: headers = {}, responseBody: body = "" } = error
  const details = `${reason} ${body}`
  const message = `${exchange.name} answered ${status}: ${reason}`
  const rejection = { ...exchange, error, status, headers, body, reason, details, message }
  return rules.find(({ matches }) => matches(rejection))!.toError(rejection)
}
