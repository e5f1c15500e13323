import type { AppSettings } from "../../../common/app-settings.ts"
import { logger } from "../../core/logger.ts"
import { syncConfigStep } from "./sync-config-step.ts"
import { type Timings, timed } from "./timed.ts"
import type { MaintenanceRun, MaintenanceStep } from "./types.ts"

/** What is put in order before every launch. Repairs come first, and the token last: others write that file too. */
const steps: MaintenanceStep[] = [syncConfigStep]

export interface MaintenanceResult extends Pick<MaintenanceRun, "maintenance" | "configuredChannels"> {
  timingsMs: Timings
}

export async function runPrelaunchMaintenance(
  settings: AppSettings,
  packageDir: string,
): Promise<MaintenanceResult> {
  const run: MaintenanceRun = { settings, packageDir, configuredChannels: [], maintenance: {} }
  const timingsMs: Timings = {}
  for (const step of steps) {
    try {
      await timed(timingsMs, step.timing, () => step.run(run))
    } catch (error) {
      if (step.onFailure === "fail") throw error
      logger.warn(step.onFailure.warn, error)
    }
  }
  return { timingsMs, maintenance: run.maintenance, configuredChannels: run.configuredChannels }
}
