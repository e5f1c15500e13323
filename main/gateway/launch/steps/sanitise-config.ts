import { sanitizeGatewayConfig } from "../../sanitiser/sanitise.ts"
import type { MaintenanceStep } from "../types.ts"

export const sanitiseConfigStep: MaintenanceStep = {
  timing: "sanitizeMs",
  run: sanitizeGatewayConfig,
  onFailure: { warn: "Failed to sanitize brantlix.json:" },
}
