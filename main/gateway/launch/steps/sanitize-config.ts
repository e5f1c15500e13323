import { fileExists } from "../../config/json-files.ts"
import { getBrantlixConfigPath } from "../../config/paths.ts"
import { sanitizeGatewayConfig } from "../../sanitizer/sanitize.ts"
import type { MaintenanceStep } from "../types.ts"

export const sanitizeConfigStep: MaintenanceStep = {
  timing: "sanitizeMs",
  async run(run) {
    run.isFirstLaunch = !(await fileExists(getBrantlixConfigPath()))
    await sanitizeGatewayConfig()
  },
  onFailure: { warn: "Failed to sanitize brantlix.json:" },
}
