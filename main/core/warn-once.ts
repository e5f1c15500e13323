import { logger } from "./logger.ts"
import { messageOf } from "./text-of.ts"

const told = new Map<string, string>()

/**
 * Logs a failure only if it is new, or has another reason than the last time, for operations that are retried again and
 * again.
 */
export function warnOnce(what: string, error: unknown): void {
  const reason = messageOf(error)
  if (told.get(what) === reason) return
  told.set(what, reason)
  logger.warn(`${what}: ${reason}`)
}
