import type { AppSettings } from "../../../common/app-settings.ts"
import { logger } from "../../core/logger.ts"
import { checkFolderStep } from "./steps/check-folder.ts"
import { cleanPluginsStep } from "./steps/clean-plugins.ts"
import { cleanRuntimeDepsStep } from "./steps/clean-runtime-deps.ts"
import { cleanSkillsStep } from "./steps/clean-skills.ts"
import { cleanWeChatStep } from "./steps/clean-wechat.ts"
import { findChannelsStep } from "./steps/find-channels.ts"
import { keepMemoryArchivesStep } from "./steps/keep-memory-archives.ts"
import { maintainPluginsStep } from "./steps/maintain-plugins.ts"
import { repairDatabaseStep } from "./steps/repair-database.ts"
import { repairPluginIndexStep } from "./steps/repair-plugin-index.ts"
import { sanitizeConfigStep } from "./steps/sanitize-config.ts"
import { syncConfigStep } from "./steps/sync-config.ts"
import { syncPluginRecordsStep } from "./steps/sync-plugin-records.ts"
import { syncTelegramProxyStep } from "./steps/sync-telegram-proxy.ts"
import { timed } from "./timed.ts"
import type { MaintenanceRun, MaintenanceStep } from "./types.ts"

/**
 * The maintenance before every launch. Repairs come first, and the token last, since other steps write the same file.
 */
const steps: MaintenanceStep[] = [
  checkFolderStep,
  repairDatabaseStep,
  keepMemoryArchivesStep,
  syncTelegramProxyStep,
  sanitizeConfigStep,
  cleanWeChatStep,
  cleanPluginsStep,
  cleanSkillsStep,
  cleanRuntimeDepsStep,
  findChannelsStep,
  maintainPluginsStep,
  syncPluginRecordsStep,
  // Uses the records that the previous step writes.
  repairPluginIndexStep,
  syncConfigStep,
]

export async function runPrelaunchMaintenance(
  settings: AppSettings,
  packageDir: string,
): Promise<MaintenanceRun> {
  const run: MaintenanceRun = { settings, packageDir, configuredChannels: [], timingsMs: {}, maintenance: {} }
  for (const step of steps) {
    try {
      await timed(run.timingsMs, step.timing, () => step.run(run))
    } catch (error) {
      if (step.onFailure === "fail") throw error
      logger.warn(step.onFailure.warn, error)
    }
  }
  return run
}
