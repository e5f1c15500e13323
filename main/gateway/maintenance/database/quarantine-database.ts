import { existsSync, renameSync } from "node:fs"
import { quarantineExtension } from "../../../core/files/quarantine-file.ts"
import { unusedPath } from "../../../core/files/unused-path.ts"
import { isCorruptDatabase } from "./check-database.ts"

export interface DatabaseRepair {
  status: "unchanged" | "quarantined" | "updated" | "failed"
  sourcePath: string
  /** The new path of the corrupt file. */
  backupPath?: string
  /** The database whose content the new file has. */
  restoredFromPath?: string
  /** Why the repair failed. */
  error?: unknown
}

/** The database itself, and the companion files that SQLite keeps beside it. */
const endings = ["", "-wal", "-shm", "-journal"]

/** Renames a corrupt database, so that a new one can take its place. */
export function quarantineInvalidDatabase(path: string): DatabaseRepair {
  try {
    if (!existsSync(path) || !isCorruptDatabase(path)) return { status: "unchanged", sourcePath: path }
    const backupPath = unusedPath(path + quarantineExtension, endings)
    renameDatabase(path, backupPath)
    return { status: "quarantined", sourcePath: path, backupPath }
  } catch (error) {
    return { status: "failed", sourcePath: path, error }
  }
}

/** Renames a database with its companion files, or nothing at all. */
export function renameDatabase(from: string, to: string): void {
  const renamed: string[] = []
  try {
    for (const ending of endings) {
      if (!existsSync(from + ending)) continue
      renameSync(from + ending, to + ending)
      renamed.unshift(ending)
    }
  } catch (error) {
    for (const ending of renamed) renameSync(to + ending, from + ending)
    throw error
  }
}
