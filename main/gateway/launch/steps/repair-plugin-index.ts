import { quarantineFile } from "../../../core/files/quarantine-file.ts"
import { logger } from "../../../core/logger.ts"
import {
  getLegacyInstallIndexPath,
  repairLegacyPluginInstallIndex,
} from "../../maintenance/legacy-install-index.ts"
import { repairFailure } from "../../maintenance/repair-failure.ts"
import type { MaintenanceStep } from "../types.ts"

export const repairPluginIndexStep: MaintenanceStep = {
  run() {
    const path = getLegacyInstallIndexPath()
    const { error, ...result } = repairLegacyPluginInstallIndex()
    if (result.status !== "unchanged") logger.info("[migration] Legacy plugin install index repair", result)
    try {
      if (result.status === "failed") throw error
      // Nothing needs the file any more, so a corrupt one mustn't prevent the launch.
      if (result.status === "invalid") quarantineFile(path)
    } catch (cause) {
      throw repairFailure("could not mend the old list of plug-ins", cause, path)
    }
  },
  onFailure: "fail",
}
