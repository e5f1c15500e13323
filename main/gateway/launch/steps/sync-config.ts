import { syncGatewayRuntimeDefaults } from "../../config/sync-before-launch.ts"
import type { MaintenanceStep } from "../types.ts"

export const syncConfigStep: MaintenanceStep = {
  timing: "configFieldSyncMs",
  run: ({ settings }) => syncGatewayRuntimeDefaults(settings.gatewayToken),
  onFailure: { warn: "Failed to batch-sync config fields to brantlix.json:" },
}
