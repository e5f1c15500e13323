import { mkdirSync } from "node:fs"
import { DatabaseSync } from "node:sqlite"
import { stateDir, statePath } from "../paths.ts"

/** Milliseconds. The lock is only held for a moment, so a process that holds it for longer is hanging. */
const lockTimeoutMs = 1000

/**
 * Runs `work` under a lock that the gateway and the application share, since they write some of the same files: a file
 * can be compared and replaced without another write in between. The lock is a transaction on an empty database, and
 * the system releases it if its holder dies. If it can't be taken, `work` runs all the same. The application has a
 * function of the same name, which must use the same database.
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
    lock = new DatabaseSync(statePath("write.lock"), { timeout: lockTimeoutMs })
    lock.exec("BEGIN IMMEDIATE")
    return lock
  } catch {
    lock?.close()
    return undefined
  }
}
