import type { APICallError } from "@ai-sdk/provider"
import { ModelError } from "./model.ts"
import { hostOf, isWebPage, parseResponse, urlForDisplay } from "./parse-error.ts"
import { hasFailedAtProxy, isLoginRefused } from "./proxy-errors.ts"

/* Errors of requests that didn't reach a provider, or got no response. */

/** With this code, the application keeps the prompt so that it can be sent again (`upstreamTimeoutCode`). */
const timeout = { code: "upstream_timeout" }

export const timeoutError = () => new ModelError("silent", "Model provider request timed out", timeout)

/** What accepted the connection can be a firewall, so this error doesn't prove that the address is right. */
const brokenError = () =>
  new ModelError("faulty", "The connection to the provider broke before an answer came")

const isBroken = (errorCode: unknown) =>
  ["ECONNRESET", "ECONNABORTED", "EPIPE", "UND_ERR_SOCKET"].includes(String(errorCode))

const proxyUnreachable = "the proxy can't be reached. Is it running, and is its address right?"

/** The error isn't retried, since the proxy would refuse again. */
export const proxyLoginError = (name: string) =>
  new ModelError(
    "other",
    `${name} could not be reached: the proxy refused the login. Are its name and password right?`,
  )

const isInOwnNetwork = (host: string) => /^(?:10|192\.168|172\.(?:1[6-9]|2\d|3[01]))\.[\d.]+$/.test(host)

/**
 * Whether a response is a web page of the proxy. That of a school or company often leads only out of its network, and
 * returns a page for other requests.
 */
export function isPageOfProxy({ url, responseHeaders, responseBody = "" }: APICallError): boolean {
  const { HTTP_PROXY, NO_PROXY = "" } = process.env
  const host = URL.parse(urlForDisplay(url, responseHeaders))?.hostname ?? ""
  return (
    Boolean(HTTP_PROXY) &&
    isInOwnNetwork(host) &&
    !NO_PROXY.split(",").includes(host) &&
    isWebPage(responseBody)
  )
}

/** Except for status 403, the page may come from the provider's own server, and a retry may help. */
export const notForwardedError = (name: string, statusCode: number) =>
  new ModelError(
    statusCode === 403 ? "other" : "busy",
    `${name} could not be reached: the proxy does not lead to its address. Is that in your own network? Then add it to the proxy's Bypass Rules.`,
  )

/** Reasons by the error code of the application's own proxy. */
const proxyReasons: Record<string, string> = {
  upstream_dns_error: "its host name is not found. Is this computer online?",
  upstream_connection_error: "it does not accept the connection",
  upstream_timeout: "nobody answers at its address. Is this computer online?",
  upstream_tls_error:
    "no secure connection came about. Does this network want you to log in first, or is its certificate unknown to your system?",
  upstream_error: "the request failed on its way",
}

/** Converts the response of the application's own proxy, which stands in for a provider that it couldn't reach. */
export function fromProxy(error: APICallError, name: string): ModelError | undefined {
  const { statusCode, responseBody, responseHeaders } = error
  if (statusCode !== 502 && statusCode !== 504) return undefined
  const { code, errorCode, attempt } = Object(parseResponse(responseBody)) as Record<string, unknown>
  // The provider accepted the request and stayed silent. An `errorCode` would mean that there was no connection.
  if (code === "upstream_timeout" && !errorCode) return timeoutError()
  const proxyReason =
    typeof code === "string" && Object.hasOwn(proxyReasons, code) ? proxyReasons[code] : undefined
  if (!proxyReason) return undefined
  if (isLoginRefused(attempt)) return proxyLoginError(name)
  if (isBroken(errorCode)) return brokenError()
  const reason = hasFailedAtProxy(attempt, urlForDisplay(error.url, responseHeaders))
    ? proxyUnreachable
    : proxyReason
  const details = code === timeout.code ? timeout : {}
  return new ModelError("unreachable", `${name} could not be reached: ${reason}`, details)
}

const isLocalhost = (address = "") =>
  ["localhost", "127.0.0.1", "[::1]"].includes(URL.parse(address)?.hostname ?? "")

/** Converts the error of a request that got no response. */
export function fromConnection(error: APICallError, name: string, address?: string): ModelError {
  if (isLoginRefused(error)) return proxyLoginError(name)
  if (isBroken(Object(error.cause).code)) return brokenError()
  const host = hostOf(address)
  let text = `${name} could not be reached at ${host}`
  if (hasFailedAtProxy(error, address)) text = `${name} could not be reached: ${proxyUnreachable}`
  else if (isLocalhost(address))
    text = `${name} could not be reached at ${host}. Is it installed and running?`
  return new ModelError("unreachable", text)
}
