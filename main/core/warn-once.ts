import { logger } from "./logger.ts"
import { messageOf } from "./text-of.ts"

const told = new Map<string, string>()

/** For what is tried again and again: logs a failure when it is new, or has another reason than the last time. */
export function warnOnce(what: string, error: unknown): void {
  const reason = messageOf(error)
  if (told.get(what) === reason) return
  told.set(what, reason)
  logger.warn(`${what}: ${reason}`)
}
