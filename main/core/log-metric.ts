import { logger } from "./logger.ts"

/** What the application measures of itself. It stays in the log. */
export const logMetric = (name: string, properties: object = {}) =>
  logger.info(`[metric] ${name}`, properties)
