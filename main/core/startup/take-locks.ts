import { app } from "#shell"
import { acquireInstanceLock, type InstanceLock } from "./instance-lock.ts"

/**
 * Ensures that only one instance uses the data folder. A second one exits here, and the first brings its window
 * forward.
 */
export async function takeLocks(): Promise<Pick<InstanceLock, "release">> {
  if (!(await app.requestSingleInstanceLock())) endDuplicate("the single-instance lock")
  try {
    const lock = acquireInstanceLock({ userDataDir: app.getPath("userData"), lockName: "tessro" })
    if (!lock.acquired && !lock.error) endDuplicate(`process lock (${lock.lockPath}, ${describeOwner(lock)})`)
    if (lock.error) warnWithoutFileLock(lock.error)
    return lock
  } catch (error) {
    warnWithoutFileLock(error)
    return { release() {} }
  }
}

function endDuplicate(lock: string): never {
  console.info(`[Tessro] Another instance already holds ${lock}; exiting duplicate process`)
  return app.exit(0)
}

function describeOwner({ ownerPid, ownerFormat }: InstanceLock): string {
  if (ownerPid) return `${ownerFormat} pid=${ownerPid}`
  return ownerFormat === "unknown" ? "unknown lock format/content" : "unknown owner"
}

function warnWithoutFileLock(error: unknown): void {
  console.warn(
    "[Tessro] Taking the file lock failed; continuing with the shell's single-instance lock only:",
    error,
  )
}
