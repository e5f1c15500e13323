import { readFileSync } from "node:fs"
import type { Socket } from "node:net"

/**
 * Whether another user of this machine has connected. The token doesn't tell them apart: a start that was copied into
 * each account, as in a school, holds the same one. Without the system's tables nobody can tell.
 */
export function isOtherUsers({ localPort, remotePort }: Socket, user = process.getuid?.()): boolean {
  // Whoever has hung up stands there no more, and what they sent would still be read.
  if (!remotePort) return true
  // An IPv4 connection can also stand in the second table. Whoever takes the owner's port at another address, such as
  // 127.0.0.2, stands beside the owner there.
  return ["tcp", "tcp6"]
    .flatMap(rowsOf)
    .some(({ from, to, uid }) => from === remotePort && to === localPort && uid !== user)
}

function rowsOf(table: string) {
  try {
    const [, ...lines] = readFileSync(`/proc/net/${table}`, "utf8").trim().split("\n")
    return lines.map(line => {
      const [, from, to, , , , , uid, , inode] = line.trim().split(/\s+/)
      // Whoever has sent and closed stands there as root.
      return { from: portIn(from), to: portIn(to), uid: inode === "0" ? undefined : Number(uid) }
    })
  } catch {
    return []
  }
}

const portIn = (address = "") => Number.parseInt(address.split(":")[1] ?? "", 16)
