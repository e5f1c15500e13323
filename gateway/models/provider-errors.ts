import { APICallError, JSONParseError, TypeValidationError } from "@ai-sdk/provider"
import { addressOf, answerText, errorText, hostOf, parseAnswer, pauseIn } from "./error-parts.ts"
import { hasFailedAtProxy, isLoginRefused } from "./failed-at-proxy.ts"
import { maskSecrets } from "./mask-secrets.ts"
import { ModelError } from "./model.ts"

const longestQuote = 600

/** How providers say that a request holds more than the model can take. */
const tooLong = new RegExp(
  [
    "context[_ -]?length|maximum (context|prompt|model length)|context (window|limit|size)|max_seq_len",
    "(prompt|input|request) is too long|too many (input )?tokens|(prompt|request) too large|reduce the length",
    "token (count|limit).*exceed|exceeds? .*tokens|exceeded model token limit|exceeds max length",
    "range of input length|(prompt|输入|上下文).{0,12}(超长|过长|超过|超出)",
  ].join("|"),
  "i",
)

/** How they say in the middle of a reply that another try may help. */
const passing =
  /overloaded|rate.?limit|too many requests|server.?(error|busy)|api_error|unavailable|try again|capacity/i

/** An account without money reads like a busy provider, and no patience helps. */
const withoutMoney = /insufficient.?(quota|balance|credit|funds)|credit balance/i

/** With 403 services also refuse an empty account, a country or a text. */
const notTheKey = /balance|quota|overdue|free.?tier|country|region|moderation|flagged/i

/** Many local models can only talk, and their server refuses a request that declares tools. */
const withoutTools = /support.{0,10} tools?\b|\btools? (is|are) not supported|enable-auto-tool-choice/i

/** With it the application keeps the question, to be sent again. */
const timeout = { code: "upstream_timeout" }

export const silentError = () => new ModelError("silent", "Model provider request timed out", timeout)

/** Whoever took the connection may be the provider or a firewall: that it broke proves no address right. */
const brokenError = () =>
  new ModelError("faulty", "The connection to the provider broke before an answer came")

const isBroken = (errorCode: unknown) =>
  ["ECONNRESET", "ECONNABORTED", "EPIPE", "UND_ERR_SOCKET"].includes(String(errorCode))

export class CutReply extends Error {}

/** The request was accepted, and then the answer broke off. */
const isCut = (error: unknown) =>
  error instanceof CutReply ||
  (APICallError.isInstance(error) && error.statusCode === 200) ||
  (error instanceof Error && /without a finish reason|terminated/.test(error.message))

const isUnreadable = (error: unknown) =>
  JSONParseError.isInstance(error) || TypeValidationError.isInstance(error)

type Exchange = {
  /** What the user calls the provider. */
  name: string
  url?: string
  secrets: string[]
  /** Of an answer that was accepted. */
  headers?: Record<string, string>
  /** Its name was sent as the key. */
  unsetVariable?: string
  /** No summary makes the request smaller, and one would take away the picture that the user asks about. */
  isLargeByPicture?: boolean
}

/** Turns what a provider's package throws into a text for the user. A key never gets into it. */
export function toModelError(error: unknown, exchange: Exchange): ModelError {
  if (error instanceof ModelError) return error
  const { name, url, secrets, headers = {} } = exchange
  const quote = (text: string) => maskSecrets(text, secrets).trim().slice(0, longestQuote)
  if (isCut(error)) {
    const contentType = headers["content-type"]
    if (!contentType || contentType.includes("event-stream"))
      return new ModelError("cut", `${name} ended its reply before it was complete`)
    const address = addressOf(url, headers)
    return new ModelError("other", `${name} did not answer as a model. Is its baseUrl right? ${address}`)
  }
  if (isUnreadable(error)) {
    return new ModelError("other", `${name} sent a reply that cannot be read. Is its "api" right?`)
  }
  if (!APICallError.isInstance(error)) return fromStream(error, name, quote)
  if (error.statusCode === undefined) {
    const address = error.url || url
    if (isLoginRefused(error)) return refusedByProxy(name)
    if (isBroken(Object(error.cause).code)) return brokenError()
    const text = hasFailedAtProxy(error, address)
      ? `${name} could not be reached: ${proxyIsGone}`
      : `${name} could not be reached at ${hostOf(address)}`
    return new ModelError("unreachable", text)
  }
  const unreached = fromProxy(error, name)
  if (unreached) return unreached
  const refusal = maskSecrets(`${error.message} ${error.responseBody ?? ""}`, secrets)
  return Object.assign(fromAnswer(error, exchange, quote(answerText(error))), { refusal })
}

const kindOf = (status: number) => (status === 500 ? "faulty" : "busy")

/** An error that came in the middle of the reply. */
function fromStream(error: unknown, name: string, quote: (text: string) => string): ModelError {
  const message = quote(error instanceof Error ? error.message : errorText(error))
  const { type, code, statusCode } = Object(error) as Record<string, unknown>
  const status = Number(statusCode ?? code)
  const about = `${type} ${code} ${message}`
  if (status !== 429 && !/rate.?limit/i.test(about) && tooLong.test(message))
    return new ModelError("context", message)
  const mayPass = status === 429 || status >= 500 || passing.test(about)
  return new ModelError(
    mayPass && !withoutMoney.test(about) ? kindOf(status) : "other",
    message ? `${name} could not finish its reply: ${message}` : `${name} failed without a reason`,
  )
}

function fromAnswer(error: APICallError, exchange: Exchange, text: string): ModelError {
  const { name, unsetVariable } = exchange
  const { statusCode = 0, responseHeaders = {} } = error
  if (statusCode === 407) return refusedByProxy(name)
  if (
    statusCode === 401 ||
    (statusCode === 403 && !notTheKey.test(`${text} ${error.responseBody}`)) ||
    (statusCode === 400 && /\bapi.?key\b/i.test(text))
  ) {
    return new ModelError(
      "refused",
      unsetVariable
        ? `The variable ${unsetVariable} is not set.`
        : `${name} refused the API key (${statusCode}): ${text}`,
    )
  }
  // The application knows these texts and shows its own advice: they stay as they are. A limit of tokens in a
  // minute reads alike, and passes.
  const all = `${text} ${error.responseBody ?? ""}`
  const isTooLarge = statusCode === 413 && !exchange.isLargeByPicture
  if (isTooLarge || (statusCode !== 429 && tooLong.test(all))) return new ModelError("context", text)
  const answer = `${name} answered ${statusCode}: ${text}`
  if (withoutTools.test(text)) return new ModelError("no tools", answer)
  const mayPass = (statusCode === 429 || statusCode >= 500) && !withoutMoney.test(all)
  return mayPass
    ? new ModelError(kindOf(statusCode), answer, { retryAfter: pauseIn(responseHeaders) })
    : new ModelError("other", answer)
}

const proxyIsGone = "the proxy can't be reached. Is it running, and is its address right?"

/** Another try would be refused, too. */
const refusedByProxy = (name: string) =>
  new ModelError(
    "other",
    `${name} could not be reached: the proxy refused the login. Are its name and password right?`,
  )

/** Why the application's proxy could not reach a provider, by the code in its answer. */
const proxyReasons: Record<string, string> = {
  upstream_dns_error: "its host name is not found. Is this computer online?",
  upstream_connection_error: "it does not accept the connection",
  upstream_timeout: "nobody answers at its address. Is this computer online?",
  upstream_tls_error:
    "no secure connection came about. Does this network want you to log in first, or is its certificate unknown to your system?",
  upstream_error: "the request failed on its way",
}

/** The application's own proxy answers in place of a provider that it could not reach. */
function fromProxy(error: APICallError, name: string): ModelError | undefined {
  const { statusCode, responseBody, responseHeaders } = error
  if (statusCode !== 502 && statusCode !== 504) return undefined
  const { code, errorCode, attempt } = Object(parseAnswer(responseBody)) as Record<string, unknown>
  // The provider has taken the request and said nothing. With a reason of the system there was no connection.
  if (code === "upstream_timeout" && !errorCode) return silentError()
  const known = typeof code === "string" && Object.hasOwn(proxyReasons, code) ? proxyReasons[code] : undefined
  if (!known) return undefined
  if (isLoginRefused(attempt)) return refusedByProxy(name)
  if (isBroken(errorCode)) return brokenError()
  const reason = hasFailedAtProxy(attempt, addressOf(error.url, responseHeaders)) ? proxyIsGone : known
  const details = code === timeout.code ? timeout : {}
  return new ModelError("unreachable", `${name} could not be reached: ${reason}`, details)
}
