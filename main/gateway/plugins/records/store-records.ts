import { existsSync } from "node:fs"
import { logger } from "../../../core/logger.ts"
import {
  changeInstallRecords,
  getLegacyStateDatabasePath,
  getStateDatabasePath,
  type InstallRecords,
} from "./install-index.ts"
import { isSameRecord } from "./install-record.ts"

export interface StoreResult {
  ok: boolean
  changed: boolean
}

/** Stores records by the ids of their plug-ins, and removes those with outdated ids. */
export function upsertInstallRecords(records: InstallRecords, staleIds: readonly string[]): StoreResult {
  let changed: boolean
  try {
    changed = changeInstallRecords(getStateDatabasePath(), stored => {
      const hadStale = deleteIds(stored, staleIds).length > 0
      const news = Object.entries(records).filter(([id, record]) => !isSameRecord(stored[id], record))
      Object.assign(stored, Object.fromEntries(news))
      return hadStale || news.length > 0
    })
  } catch (error) {
    logger.warn("[plugin] Failed to persist trusted install metadata to SQLite:", error)
    return { ok: false, changed: false }
  }
  if (changed) {
    const ids = Object.keys(records).join(", ")
    logger.info(`[plugin] Persisted trusted install metadata to SQLite for: ${ids}`)
  }
  const legacy = deleteInstallRecords(staleIds, [getLegacyStateDatabasePath()])
  return { ok: legacy.ok, changed: changed || legacy.changed }
}

export function deleteInstallRecords(
  ids: readonly string[],
  paths = [getStateDatabasePath(), getLegacyStateDatabasePath()],
): StoreResult {
  const deleted = new Set<string>()
  let ok = true
  for (const path of ids.length ? paths.filter(path => existsSync(path)) : []) {
    try {
      let here: string[] = []
      changeInstallRecords(path, stored => {
        here = deleteIds(stored, ids)
        return here.length > 0
      })
      for (const id of here) deleted.add(id)
    } catch (error) {
      logger.warn(`[plugin] Failed to remove install metadata from ${path}:`, error)
      ok = false
    }
  }
  if (deleted.size) {
    logger.info(`[plugin] Removed managed install metadata from SQLite for: ${[...deleted].join(", ")}`)
  }
  return { ok, changed: deleted.size > 0 }
}

function deleteIds(records: InstallRecords, ids: readonly string[]): string[] {
  const present = ids.filter(id => Object.hasOwn(records, id))
  for (const id of present) delete records[id]
  return present
}
