import { readdir, readFile, readlink } from "node:fs/promises"

const listening = "0A"

/** Who listens on a TCP port, from the kernel's own tables. */
export async function listenersFromProc(port: number): Promise<string[]> {
  const sockets = new Set((await listeningSockets(port)).map(({ inode }) => `socket:[${inode}]`))
  if (sockets.size === 0) return []
  const pids = (await readdir("/proc")).filter(name => /^\d+$/.test(name))
  const holds = await Promise.all(pids.map(pid => holdsOneOf(sockets, pid)))
  return pids.filter((_, index) => holds[index])
}

/** Fails when a program of another user listens on the port. Without these tables nobody can tell. */
export async function refuseOtherUsersPort(port: number, user = process.getuid?.()): Promise<void> {
  const isOfOther = (await listeningSockets(port)).some(({ uid }) => Number(uid) !== user)
  if (!isOfOther) return
  throw new Error(
    `Port ${port} is held by a program of another user of this machine. End it, then start the gateway again.`,
  )
}

async function listeningSockets(port: number) {
  const tables = ["tcp", "tcp6"].map(table => readFile(`/proc/net/${table}`, "utf8").catch(() => ""))
  const portInHex = port.toString(16).toUpperCase().padStart(4, "0")
  return (await Promise.all(tables))
    .join("\n")
    .split("\n")
    .flatMap(line => {
      const [, address, , state, , , , uid, , inode] = line.trim().split(/\s+/)
      return address?.endsWith(`:${portInHex}`) && state === listening ? [{ uid, inode }] : []
    })
}

/** Other users' processes cannot be looked into; they count as holding nothing. */
async function holdsOneOf(sockets: Set<string>, pid: string): Promise<boolean> {
  const folder = `/proc/${pid}/fd`
  const files = await readdir(folder).catch(() => [])
  const targets = await Promise.all(files.map(file => readlink(`${folder}/${file}`).catch(() => "")))
  return targets.some(target => sockets.has(target))
}
