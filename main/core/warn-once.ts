import { logger } from "./logger.ts"
import { messageOf } from "./text-of.ts"

const lastReasons = new Map<string, string>()

/**
 * Logs a failure only if it is new, or has another reason than the last time, for operations that are retried again and
 * again.
 */
export function warnOnce(what: string, error: unknown): void {
  const reason = messageOf(error)
  if (lastReasons.get(what) === reason) return
  lastReasons.set(what, reason)
  logger.warn(`${what}: ${reason}`)
}
