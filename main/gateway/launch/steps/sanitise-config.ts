import { fileExists } from "../../config/json-files.ts"
import { getBrantlixConfigPath } from "../../config/paths.ts"
import { sanitizeGatewayConfig } from "../../sanitiser/sanitise.ts"
import type { MaintenanceStep } from "../types.ts"

export const sanitiseConfigStep: MaintenanceStep = {
  timing: "sanitizeMs",
  async run(run) {
    run.isFirstLaunch = !(await fileExists(getBrantlixConfigPath()))
    await sanitizeGatewayConfig()
  },
  onFailure: { warn: "Failed to sanitize brantlix.json:" },
}
