import { rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { ensureDir, getBrantlixStateDir } from "../../config/paths.ts"
import { repairFailure } from "../../maintenance/repair-failure.ts"
import type { MaintenanceStep } from "../types.ts"

/** Writes a test file: on a full or read-only disk, the gateway would start, but no chat would open. */
export const checkFolderStep: MaintenanceStep = {
  run() {
    const folder = getBrantlixStateDir()
    const sample = join(folder, ".tessro-sample.tmp")
    try {
      ensureDir(folder)
      try {
        writeFileSync(sample, Buffer.alloc(4096))
      } finally {
        rmSync(sample, { force: true })
      }
    } catch (cause) {
      throw repairFailure(
        "the gateway can't keep its files",
        Object.assign(cause as Error, { path: folder }),
        folder,
      )
    }
  },
  onFailure: "fail",
}
