import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject } from "../../../common/plain-object.ts"

export type LockContent =
  { kind: "legacy" | "structured"; pid: number } | { kind: "unknown"; pid?: undefined }

export interface InstanceLock {
  acquired: boolean
  lockPath: string
  ownerPid?: number
  ownerFormat?: LockContent["kind"]
  /** Why the file could not be created. No other process is known to hold the lock then. */
  error?: Error
  release(): void
}

interface LockOptions {
  userDataDir: string
  lockName: string
  pid?: number
  isPidAlive?: (pid: number) => boolean
}

/**
 * Takes a second lock, besides the shell's own. A lock file that exists at this point is stale, whichever process it
 * names: if that were alive, the shell's lock would have ended this start earlier.
 */
export function acquireInstanceLock(options: LockOptions): InstanceLock {
  const { userDataDir, lockName, pid = process.pid, isPidAlive = isProcessAlive } = options
  const lockPath = join(userDataDir, `${lockName}.instance.lock`)
  mkdirSync(userDataDir, { recursive: true })

  if (existsSync(lockPath)) {
    const { kind, pid: oldPid } = readInstanceLock(lockPath)
    tryRemove(lockPath)
    if (kind !== "unknown") {
      console.info(`[Tessro] Force-cleaned stale instance lock (pid=${oldPid}, format=${kind})`)
    }
  }

  let owner: LockContent = { kind: "unknown" }
  for (let attempt = 1; attempt <= 2; attempt++) {
    try {
      writeFileSync(lockPath, String(pid), { flag: "wx" })
      return { acquired: true, lockPath, release: releaseOnce(lockPath, pid) }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") {
        return { acquired: false, lockPath, ownerFormat: "unknown", error: error as Error, release() {} }
      }
    }
    owner = readInstanceLock(lockPath)
    const abandoned = owner.kind !== "unknown" && !isPidAlive(owner.pid)
    if (!abandoned || !tryRemove(lockPath)) break
  }
  return { acquired: false, lockPath, ownerPid: owner.pid, ownerFormat: owner.kind, release() {} }
}

export function readInstanceLock(path: string): LockContent {
  try {
    const text = readFileSync(path, "utf8").trim()
    if (/^\d+$/.test(text))
      return isPid(Number(text)) ? { kind: "legacy", pid: Number(text) } : { kind: "unknown" }
    const lock: unknown = JSON.parse(text)
    if (
      isPlainObject(lock) &&
      lock.schema === "tessro-instance-lock" &&
      lock.version === 1 &&
      isPid(lock.pid)
    ) {
      return { kind: "structured", pid: lock.pid }
    }
  } catch {}
  return { kind: "unknown" }
}

function isPid(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value) && value > 0
}

function isProcessAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== "ESRCH"
  }
}

function releaseOnce(lockPath: string, pid: number): () => void {
  let released = false
  return () => {
    if (released) return
    released = true
    if (readInstanceLock(lockPath).pid === pid) tryRemove(lockPath)
  }
}

function tryRemove(path: string): boolean {
  try {
    rmSync(path)
    return true
  } catch {
    return false
  }
}
