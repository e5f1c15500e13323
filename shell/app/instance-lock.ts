import { closeSync, mkdirSync, openSync, rmSync } from "node:fs"
import { connect, createServer } from "node:net"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { setTimeout as wait } from "node:timers/promises"

/** Milliseconds. More than a quit may take: an instance that is silent for longer hangs, and still has the lock. */
const quitTimeoutMs = 15_000

/** Holds the lock as long as it is open. */
let lockDatabase: DatabaseSync | undefined

/**
 * Takes the lock on a file in the user-data folder, and returns whether this instance may run. It also may if the file
 * can't be locked at all. No other user can take the lock, and the system releases it with the process, however that
 * ends. A second instance reports itself to the first through a socket beside the file. If the first is about to end,
 * the second waits for that and takes over.
 */
export async function takeInstanceLock(userData: string, onSecondInstance: () => boolean): Promise<boolean> {
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  // A socket's path has 107 bytes at most. The path through the opened folder is short, however long the folder's own
  // is.
  const path = `/proc/self/fd/${openSync(userData, "r")}/tessro.socket`
  for (let attempt = 0; attempt < 40; attempt++) {
    if (lock(join(userData, "tessro.lock"))) {
      listen(path, onSecondInstance)
      return true
    }
    if (await isHolderStaying(path)) return false
    // The holder doesn't listen yet, or no longer.
    await wait(50)
  }
  return false
}

/** Releases the lock early: an unreachable network drive may delay this instance's end, but not the next start. */
export const releaseInstanceLock = () => lockDatabase?.close()

/** Locks a file. Uses SQLite's lock, since Node has none for files. Returns false if another process holds it. */
function lock(file: string): boolean {
  try {
    closeSync(openSync(file, "a", 0o600))
    lockDatabase = new DatabaseSync(file, { timeout: 0 })
    lockDatabase.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE")
    return true
  } catch (error) {
    lockDatabase?.close()
    lockDatabase = undefined
    const SQLITE_BUSY = 5
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return false
    console.warn(`${file} can't be locked. A second start would go unnoticed:`, error)
    return true
  }
}

function listen(path: string, onSecondInstance: () => boolean): void {
  const server = createServer(socket => {
    socket.on("error", () => {})
    // Without this response, the connection closes when this process ends, and the second instance takes over.
    if (onSecondInstance()) socket.end("staying")
  })
  server.on("error", error => console.warn("A second start can't bring the window forward:", error))
  // An instance that was killed has left its socket behind.
  rmSync(path, { force: true })
  server.listen({ path }).unref()
}

function isHolderStaying(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect({ path })
    socket.on("data", () => resolve(true))
    socket.on("error", () => {})
    socket.on("close", () => resolve(false))
    socket.setTimeout(quitTimeoutMs, () => resolve(true))
  })
}
