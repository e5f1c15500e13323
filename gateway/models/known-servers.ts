import type { ModelErrorKind } from "./model.ts"
import { addressOf } from "./parse-error.ts"

/**
 * Servers that have answered since the program started, so their address is right. If one can't be reached, the network
 * is down. Stored by origin, since a provider can get another address at any time.
 */
const known = new Set<string>()

type Headers = Record<string, string>

/** The application's own proxy and the provider behind it are two servers, and either can be missing later. */
export function noteAnswer(asked: string, headers?: Headers): void {
  for (const address of [asked, addressOf(asked, headers)]) known.add(originOf(address))
}

/** Errors that only a running server produces. */
const signsOfLife: ModelErrorKind[] = ["busy", "cut", "unfinished", "context", "no tools"]

/** Whether the server of an error has ever answered, this error included. */
export function hasAnswered(kind: ModelErrorKind, asked: string, headers?: Headers): boolean {
  if (signsOfLife.includes(kind)) noteAnswer(asked, headers)
  return known.has(originOf(addressOf(asked, headers)))
}

const originOf = (address: string) => URL.parse(address)?.origin ?? address
