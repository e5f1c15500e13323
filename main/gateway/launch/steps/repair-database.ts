import { logger } from "../../../core/logger.ts"
import { repairLegacyStateDatabase } from "../../maintenance/database/repair-state-database.ts"
import { repairFailure } from "../../maintenance/repair-failure.ts"
import type { MaintenanceStep } from "../types.ts"

export const repairDatabaseStep: MaintenanceStep = {
  timing: "legacyStateDatabaseRepairMs",
  run() {
    const { error, ...result } = repairLegacyStateDatabase()
    if (result.status !== "unchanged") logger.info("[migration] Legacy state database repair", result)
    if (result.status === "failed")
      throw repairFailure("could not quarantine invalid state database", error, result.sourcePath)
  },
  onFailure: "fail",
}
