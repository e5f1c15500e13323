import { logger } from "../../../core/logger.ts"
import { getBrantlixStateDir } from "../../config/paths.ts"
import { preserveMemoryMigrationArchives } from "../../maintenance/memory-archives.ts"
import { repairFailure } from "../../maintenance/repair-failure.ts"
import type { MaintenanceStep } from "../types.ts"

export const keepMemoryArchivesStep: MaintenanceStep = {
  run() {
    const { error, ...result } = preserveMemoryMigrationArchives()
    if (result.status !== "unchanged") logger.info("[migration] Memory migration archive repair", result)
    if (result.status === "failed")
      throw repairFailure("could not preserve Memory Core migration archives", error, getBrantlixStateDir())
  },
  onFailure: "fail",
}
