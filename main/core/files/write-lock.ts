import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"

/**
 * Milliseconds. The gateway holds the lock for less than one. If it hangs meanwhile, the application must not hang,
 * too.
 */
const lockTimeoutMs = 250

/**
 * Runs `step` under a lock that the application and the gateway share, since they write some of the same files: a file
 * can be compared and replaced without another write in between. The system releases the lock if its holder dies. If it
 * can't be taken, `step` runs all the same. The gateway's half, `gateway/core/files/write-lock.ts`, has to use the same
 * file.
 */
export function underWriteLock<T>(step: () => T): T {
  const lock = takeLock()
  try {
    return step()
  } finally {
    lock?.close()
  }
}

function takeLock(): DatabaseSync | undefined {
  let file: DatabaseSync | undefined
  try {
    file = new DatabaseSync(join(getBrantlixStateDir(), "write.lock"), { timeout: lockTimeoutMs })
    file.exec("BEGIN IMMEDIATE")
    return file
  } catch {
    file?.close()
    return undefined
  }
}
