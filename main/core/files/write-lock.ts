import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"

/** The gateway holds the lock for less than a millisecond. If it hangs meanwhile, the application must not. */
const patienceMs = 250

/**
 * The gateway writes some of the application's files too. Whoever looks at one and replaces it does so under this
 * lock, in one step. The system frees it when its holder dies. What can't be locked is written all the same. Its
 * other half, `gateway/core/files/write-lock.ts`, has to name the same file.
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
    file = new DatabaseSync(join(getBrantlixStateDir(), "write.lock"), { timeout: patienceMs })
    file.exec("BEGIN IMMEDIATE")
    return file
  } catch {
    file?.close()
    return undefined
  }
}
