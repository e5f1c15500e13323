import type { ModelErrorKind } from "./model.ts"
import { urlForDisplay } from "./parse-error.ts"

/**
 * Servers that have responded since the gateway started, so their address is right. If one can't be reached, the
 * network is down. Stored by origin, since a provider can get another address at any time.
 */
const respondingOrigins = new Set<string>()

type Headers = Record<string, string>

/**
 * Records that a server has responded. With the application's own proxy, there are two: the proxy and the provider
 * behind it. Either can be missing later.
 */
export function recordResponse(requestUrl: string, headers?: Headers): void {
  for (const address of [requestUrl, urlForDisplay(requestUrl, headers)])
    respondingOrigins.add(originOf(address))
}

/** Errors that only a running server produces. */
const errorsOfRunningServer: ModelErrorKind[] = ["busy", "cut", "unfinished", "context", "no tools"]

/**
 * Whether the server of an error has ever responded. Records its response if only a running server can cause the error.
 */
export function hasResponded(kind: ModelErrorKind, requestUrl: string, headers?: Headers): boolean {
  if (errorsOfRunningServer.includes(kind)) recordResponse(requestUrl, headers)
  return respondingOrigins.has(originOf(urlForDisplay(requestUrl, headers)))
}

const originOf = (address: string) => URL.parse(address)?.origin ?? address
