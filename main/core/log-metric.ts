import { logger } from "./logger.ts"

/** Logs a measurement of the application itself. It goes nowhere else. */
export const logMetric = (name: string, properties: object = {}) =>
  logger.info(`[metric] ${name}`, properties)
