import { closeSync, mkdirSync, openSync, rmSync } from "node:fs"
import { connect, createServer } from "node:net"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { setTimeout as wait } from "node:timers/promises"

/** More than a quit may take. Whoever says nothing for so long hangs, and still has the lock. */
const longestEnd = 15_000

/** Keeps the file open, and so the lock. */
let held: DatabaseSync | undefined

/**
 * One holder for each user-data folder: a lock on a file there, which no other user can take. The system frees it
 * with its holder, however that ends. A second start reports itself through a socket beside it. When the holder is
 * about to end, the second start waits for that and takes its place.
 */
export async function takeInstanceLock(userData: string, onSecondInstance: () => boolean): Promise<boolean> {
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  // The way through the open folder is short, however long its path is: a socket's has 107 bytes at most.
  const path = `/proc/self/fd/${openSync(userData, "r")}/tessro.socket`
  for (let attempt = 0; attempt < 40; attempt++) {
    if (lock(join(userData, "tessro.lock"))) {
      listen(path, onSecondInstance)
      return true
    }
    if (await isHolderStaying(path)) return false
    // It doesn't listen yet, or no longer.
    await wait(50)
  }
  return false
}

/** For who ends, but may have to wait for a network drive that is gone. The next start doesn't. */
export const leaveInstanceLock = () => held?.close()

/** The runtime has no locks on files of its own; its database has. */
function lock(file: string): boolean {
  try {
    closeSync(openSync(file, "a", 0o600))
    held = new DatabaseSync(file, { timeout: 0 })
    held.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE")
    return true
  } catch (error) {
    held?.close()
    const busy = 5
    if ((error as { errcode?: number }).errcode === busy) return false
    console.warn(`${file} can't be locked. A second start would go unnoticed:`, error)
    return true
  }
}

function listen(path: string, onSecondInstance: () => boolean): void {
  const server = createServer(socket => {
    socket.on("error", () => {})
    // Otherwise the connection ends with this process.
    if (onSecondInstance()) socket.end("staying")
  })
  server.on("error", error => console.warn("A second start can't bring the window forward:", error))
  // A holder that was killed has left its own.
  rmSync(path, { force: true })
  server.listen({ path }).unref()
}

function isHolderStaying(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect({ path })
    socket.on("data", () => resolve(true))
    socket.on("error", () => {})
    socket.on("close", () => resolve(false))
    socket.setTimeout(longestEnd, () => resolve(true))
  })
}
