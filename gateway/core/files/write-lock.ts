import { mkdirSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { stateDir, statePath } from "../paths.ts"

/** Nobody holds the lock for longer than a moment. One who does has stopped. */
const longestWait = 1000

/**
 * The application writes some of the same files. Under this lock a file can be compared and replaced with no other
 * writer in between. It is a database that stays empty: the system frees it when its holder dies. One that cannot
 * be had keeps nothing from being saved. Its other half, `main/core/files/write-lock.ts`, has to name the same file.
 */
export function underWriteLock<T>(work: () => T): T {
  const lock = takeLock()
  try {
    return work()
  } finally {
    lock?.close()
  }
}

function takeLock(): DatabaseSync | undefined {
  let lock: DatabaseSync | undefined
  try {
    mkdirSync(stateDir(), { recursive: true })
    lock = new DatabaseSync(statePath("write.lock"), { timeout: longestWait })
    lock.exec("BEGIN IMMEDIATE")
    return lock
  } catch {
    lock?.close()
    return undefined
  }
}
