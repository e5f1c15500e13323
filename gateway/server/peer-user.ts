import { readFileSync } from "node:fs"
import type { Socket } from "node:net"

const established = "01"
/** Of a socket that its program has closed. */
const noInode = "0"

/**
 * Whether another user of this machine has connected. The token doesn't tell them apart: a start that was copied into
 * each account, as in a school, holds the same one. Root may do all in any case. Without the system's tables nobody can
 * tell.
 */
export function isOtherUsers(socket: Socket, user = process.getuid?.()): boolean {
  const rows = ["tcp", "tcp6"].flatMap(rowsOf)
  // Only asked now: whoever has hung up may stand there no more, and what they sent would still be read.
  const { remoteAddress, remotePort, localAddress, localPort } = socket
  if (!remoteAddress) return true
  const [client, own] = [placeOf(remoteAddress, remotePort), placeOf(localAddress, localPort)]
  const rowFrom = (from: string, to: string) =>
    rows.find(row => row.from.endsWith(from) && row.to.endsWith(to))
  const row = rowFrom(client, own)
  if (row) return row.inode === noInode || (row.uid !== user && row.uid !== 0)
  // Some time after its end a client is forgotten there, and only this side tells of it.
  return (rowFrom(own, client)?.state ?? established) !== established
}

function rowsOf(table: string) {
  try {
    const [, ...lines] = readFileSync(`/proc/net/${table}`, "utf8").trim().split("\n")
    return lines.map(line => {
      const [, from = "", to = "", state, , , , uid, , inode] = line.trim().split(/\s+/)
      return { from, to, state, uid: Number(uid), inode }
    })
  } catch {
    return []
  }
}

/** As it ends in both tables: an IPv4 connection can also stand in the one for IPv6. */
function placeOf(address = "", port = 0): string {
  const hex = (value: number, length: number) => value.toString(16).toUpperCase().padStart(length, "0")
  const bytes = address.split(".").map(byte => hex(Number(byte), 2))
  return `${bytes.reverse().join("")}:${hex(port, 4)}`
}
