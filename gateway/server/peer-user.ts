import { readFileSync } from "node:fs"
import type { Socket } from "node:net"

const established = "01"
/** The inode of a socket that its program has closed. */
const noInode = "0"

/**
 * Whether a client belongs to another user of this computer. The token doesn't prove that: if a setup was copied into
 * each account, as in a school, all have the same one. Root is accepted, since it can do everything in any case. True
 * as well for a client that has closed its socket, since the tables in `/proc/net` no longer name its user. Without
 * these tables, everybody is accepted.
 */
export function isFromOtherUser(socket: Socket, user = process.getuid?.()): boolean {
  const rows = ["tcp", "tcp6"].flatMap(rowsOf)
  // Read after the tables: a client that has hung up may be missing there, but its data would still be processed.
  const { remoteAddress, remotePort, localAddress, localPort } = socket
  if (!remoteAddress) return true
  const [client, own] = [addressInTable(remoteAddress, remotePort), addressInTable(localAddress, localPort)]
  const rowFrom = (from: string, to: string) =>
    rows.find(row => row.from.endsWith(from) && row.to.endsWith(to))
  const row = rowFrom(client, own)
  if (row) return row.inode === noInode || (row.uid !== user && row.uid !== 0)
  // Some time after its end, the client's row disappears, and only the gateway's own row shows the state.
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

/**
 * Returns how an address ends in both tables, such as `0100007F:4965` for port 18789 of 127.0.0.1. An IPv4 connection
 * can also be listed in the IPv6 table.
 */
function addressInTable(address = "", port = 0): string {
  const hex = (value: number, length: number) => value.toString(16).toUpperCase().padStart(length, "0")
  const bytes = address.split(".").map(byte => hex(Number(byte), 2))
  return `${bytes.reverse().join("")}:${hex(port, 4)}`
}
