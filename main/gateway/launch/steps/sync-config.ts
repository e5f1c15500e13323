import { syncGatewayRuntimeDefaults } from "../../config/sync-before-launch.ts"
import { sanitizeGatewayConfig } from "../../sanitizer/sanitize.ts"
import type { MaintenanceStep } from "../types.ts"

export const syncConfigStep: MaintenanceStep = {
  timing: "configFieldSyncMs",
  async run({ settings, isFirstLaunch }) {
    await syncGatewayRuntimeDefaults(settings.gatewayToken)
    // There was no file to sanitise before. Among other things, this allows commands where nobody can be asked.
    if (isFirstLaunch) await sanitizeGatewayConfig()
  },
  onFailure: { warn: "Failed to batch-sync config fields to brantlix.json:" },
}
