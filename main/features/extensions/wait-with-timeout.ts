import { logger } from "../../core/logger.ts"

const patienceMs = 10_000

/**
 * Waits for the work of one extension, but not longer than the timeout. After that, it continues beside the work of the
 * others.
 */
export async function waitWithTimeout(work: Promise<void>, name: string): Promise<void> {
  const patience = Promise.withResolvers<void>()
  const timer = setTimeout(() => {
    logger.warn(`[extensions] ${name} takes more than ${patienceMs / 1000} s; continuing with the others`)
    patience.resolve()
  }, patienceMs)
  await Promise.race([work, patience.promise]).finally(() => clearTimeout(timer))
}
