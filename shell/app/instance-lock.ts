import { createHash } from "node:crypto"
import { mkdirSync, realpathSync } from "node:fs"
import { connect, createServer } from "node:net"

/** More than a quit may take. Whoever says nothing for so long hangs, and still has the lock. */
const longestEnd = 15_000

/**
 * One holder for each user-data folder: a socket that exists only by name. The system frees it with its holder,
 * however that ends, and a second start reports itself through it. When the holder is about to end, the second
 * start waits for that and takes its place.
 */
export async function takeInstanceLock(userData: string, onSecondInstance: () => boolean): Promise<boolean> {
  const path = socketName(userData)
  for (let attempt = 0; attempt < 3; attempt++) {
    if (listen(path, onSecondInstance)) return true
    if (await isHolderStaying(path)) return false
  }
  return false
}

function listen(path: string, onSecondInstance: () => boolean): boolean {
  const server = createServer(socket => {
    socket.on("error", () => {})
    // Otherwise the connection ends with this process.
    if (onSecondInstance()) socket.end("staying")
  })
  server.on("error", () => {})
  server.listen({ path }).unref()
  return server.listening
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

function socketName(userData: string): string {
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  const name = createHash("sha256").update(realpathSync(userData)).digest("hex").slice(0, 32)
  return `\0tessro-${process.getuid?.() ?? 0}-${name}`
}
