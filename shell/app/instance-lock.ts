import { createHash } from "node:crypto"
import { mkdirSync, realpathSync } from "node:fs"
import { connect, createServer } from "node:net"

/**
 * One holder for each user-data folder: a socket that exists only by name. The system frees it with its holder,
 * however that ends, and a second start reports itself through it.
 */
export function takeInstanceLock(userData: string, onSecondInstance: () => void): boolean {
  const path = socketName(userData)
  const server = createServer(socket => {
    socket.on("error", () => {}).destroy()
    onSecondInstance()
  })
  server.on("error", () => {})
  server.listen({ path })
  if (server.listening) {
    server.unref()
    return true
  }
  connect({ path }).on("error", () => {})
  return false
}

function socketName(userData: string): string {
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  const name = createHash("sha256").update(realpathSync(userData)).digest("hex").slice(0, 32)
  return `\0tessro-${process.getuid?.() ?? 0}-${name}`
}
