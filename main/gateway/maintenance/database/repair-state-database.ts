import { existsSync, mkdirSync } from "node:fs"
import { dirname } from "node:path"
import { getLegacyStateDatabasePath, getStateDatabasePath } from "../../plugins/records/install-index.ts"
import { copyReadableRows } from "./copy-rows.ts"
import { type DatabaseRepair, quarantineInvalidDatabase, renameDatabase } from "./quarantine-database.ts"

/**
 * Makes sure that the gateway finds a sound state database, or none. A corrupt one is replaced with what is still
 * readable of it. If there is none, the one that older versions kept elsewhere is copied.
 */
export function repairLegacyStateDatabase(): DatabaseRepair {
  const current = repair(getStateDatabasePath())
  if (current.status === "failed") return current
  const legacy = repair(getLegacyStateDatabasePath())
  if (legacy.status === "failed") return legacy

  if (!existsSync(current.sourcePath) && existsSync(legacy.sourcePath)) {
    const status = current.status === "unchanged" ? "updated" : current.status
    const restored = restore({ ...current, status }, legacy.sourcePath)
    return restored.status === "failed" ? { ...restored, sourcePath: legacy.sourcePath } : restored
  }
  return current.status === "quarantined" ? current : legacy
}

function repair(path: string): DatabaseRepair {
  const quarantined = quarantineInvalidDatabase(path)
  const { backupPath } = quarantined
  if (!backupPath) return quarantined
  const result = restore(quarantined, backupPath)
  // Moves the database back, so that the next start finds it and retries.
  if (result.status === "failed") renameDatabase(backupPath, path)
  return result
}

function restore(result: DatabaseRepair, from: string): DatabaseRepair {
  try {
    mkdirSync(dirname(result.sourcePath), { recursive: true, mode: 0o700 })
    return copyReadableRows(from, result.sourcePath) ? { ...result, restoredFromPath: from } : result
  } catch (error) {
    return { ...result, status: "failed", error }
  }
}
