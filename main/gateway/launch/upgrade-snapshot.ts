import { quarantineFile } from "../../core/files/quarantine-file.ts"
import { logger } from "../../core/logger.ts"
import { getBrantlixStateDir } from "../config/paths.ts"
import { isRefusedBySystem, repairFailure } from "../maintenance/repair-failure.ts"
import { completeUpgradeSnapshotOnce } from "../maintenance/upgrade-snapshot/complete-snapshot.ts"
import { createUpgradeSnapshot } from "../maintenance/upgrade-snapshot/create-snapshot.ts"
import { targetVersion, upgradePaths } from "../maintenance/upgrade-snapshot/upgrade-marker.ts"

/**
 * To be called before any of the gateway's files is changed. Replaces an upgrade marker that is invalid or has lost its
 * snapshot, since it would fail every launch.
 */
export async function takeUpgradeSnapshot(): Promise<void> {
  const { folder, marker } = upgradePaths(getBrantlixStateDir())
  try {
    const { status, snapshotDir, files } = await createUpgradeSnapshot().catch(error => {
      if (isRefusedBySystem(error)) throw error
      logger.warn("[migration] Recreating the snapshot:", error)
      quarantineFile(marker)
      return createUpgradeSnapshot()
    })
    if (status === "created")
      logger.info(`[migration] Created Brantlix ${targetVersion} profile snapshot`, { snapshotDir, files })
  } catch (cause) {
    throw repairFailure("could not save the files of the older version", cause, folder)
  }
}

/** To be called whenever the gateway is ready: the snapshot is no longer needed. */
export async function finishUpgrade(): Promise<void> {
  try {
    await completeUpgradeSnapshotOnce()
  } catch (error) {
    logger.warn(`Failed to complete Brantlix ${targetVersion} profile snapshot:`, error)
  }
}
