import type { Parts } from "../../feature.ts"
import { logger } from "../logger.ts"
import type { StartupStep } from "./step.ts"

/** Runs the steps in order. Rejects if an awaited step fails. Failures of other steps are only logged. */
export async function initializeApp(parts: Parts, steps: StartupStep[]): Promise<void> {
  for (const step of steps) {
    if (parts.switches.testMode && !step.inTestMode) continue
    const running = runTimed(step, parts)
    if (step.awaited) await running
    else running.catch(error => logger.warn(`Start-up step "${step.name}" failed:`, error))
  }
}

async function runTimed({ name, run }: StartupStep, parts: Parts): Promise<void> {
  const start = performance.now()
  await run(parts)
  logger.debug(`Start-up step "${name}" took ${Math.round(performance.now() - start)} ms`)
}
