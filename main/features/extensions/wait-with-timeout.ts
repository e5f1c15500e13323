import { logger } from "../../core/logger.ts"

const timeoutMs = 10_000

/**
 * Waits for the work of one extension, but not longer than the timeout. After that, it continues beside the work of the
 * others.
 */
export async function waitWithTimeout(work: Promise<void>, name: string): Promise<void> {
  const timeout = Promise.withResolvers<void>()
  const timer = setTimeout(() => {
    logger.warn(`[extensions] ${name} takes more than ${timeoutMs / 1000} s; continuing with the others`)
    timeout.resolve()
  }, timeoutMs)
  await Promise.race([work, timeout.promise]).finally(() => clearTimeout(timer))
}
