import { logger } from "../../logger.ts"
import type { StartupStep } from "../step.ts"

export const startFeaturesStep: StartupStep = {
  name: "features",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    for (const { name, start } of parts.features) {
      try {
        await start?.(parts)
      } catch (error) {
        logger.warn(`The start of "${name}" failed:`, error)
      }
    }
  },
}
