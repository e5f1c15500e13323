import type { ModelErrorKind } from "./model.ts"
import { urlForDisplay } from "./parse-error.ts"

/**
 * Servers that have answered since the program started, so their address is right. If one can't be reached, the network
 * is down. Stored by origin, since a provider can get another address at any time.
 */
const answeredOrigins = new Set<string>()

type Headers = Record<string, string>

/** The application's own proxy and the provider behind it are two servers, and either can be missing later. */
export function recordAnswer(requestUrl: string, headers?: Headers): void {
  for (const address of [requestUrl, urlForDisplay(requestUrl, headers)])
    answeredOrigins.add(originOf(address))
}

/** Errors that only a running server produces. */
const kindsFromRunningServer: ModelErrorKind[] = ["busy", "cut", "unfinished", "context", "no tools"]

/** Whether the server of an error has ever answered, this error included. */
export function hasAnswered(kind: ModelErrorKind, requestUrl: string, headers?: Headers): boolean {
  if (kindsFromRunningServer.includes(kind)) recordAnswer(requestUrl, headers)
  return answeredOrigins.has(originOf(urlForDisplay(requestUrl, headers)))
}

const originOf = (address: string) => URL.parse(address)?.origin ?? address
