import { existsSync, renameSync } from "node:fs"
import { freeName } from "../../../core/files/free-name.ts"
import { asideEnding } from "../../../core/files/quarantine-file.ts"
import { isDamagedDatabase } from "./check.ts"

export interface DatabaseRepair {
  status: "unchanged" | "quarantined" | "updated" | "failed"
  sourcePath: string
  /** Where the damaged file lies now. */
  backupPath?: string
  /** What the new file was made of. */
  restoredFromPath?: string
  /** Why it failed. */
  error?: unknown
}

/** The database itself and what SQLite keeps beside it. */
const endings = ["", "-wal", "-shm", "-journal"]

/** Moves a damaged database out of the way. */
export function quarantineInvalidDatabase(path: string): DatabaseRepair {
  try {
    if (!existsSync(path) || !isDamagedDatabase(path)) return { status: "unchanged", sourcePath: path }
    const backupPath = freeName(path + asideEnding, endings)
    renameDatabase(path, backupPath)
    return { status: "quarantined", sourcePath: path, backupPath }
  } catch (error) {
    return { status: "failed", sourcePath: path, error }
  }
}

/** With its companions, or not at all. */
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
