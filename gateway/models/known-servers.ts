import { addressOf } from "./error-parts.ts"
import type { ModelErrorKind } from "./model.ts"

/**
 * Servers that have answered since this program began. Their address is right: when such a one can't be reached, it is
 * the line that fails. A provider can get another address at any time, so what counts is the server.
 */
const known = new Set<string>()

type Headers = Record<string, string>

/** Behind the application's own proxy there are two, and each can be the one that is missing later. */
export function noteAnswer(asked: string, headers?: Headers): void {
  for (const address of [asked, addressOf(asked, headers)]) known.add(originOf(address))
}

/** Only who is there says so. */
const signsOfLife: ModelErrorKind[] = ["busy", "cut", "unfinished", "context", "no tools"]

/** Whether the server that an error is about has ever answered, be it with this error. */
export function hasAnswered(kind: ModelErrorKind, asked: string, headers?: Headers): boolean {
  if (signsOfLife.includes(kind)) noteAnswer(asked, headers)
  return known.has(originOf(addressOf(asked, headers)))
}

const originOf = (address: string) => URL.parse(address)?.origin ?? address
