import { readdir, readFile, readlink } from "node:fs/promises"

const listeningState = "0A"
/** The inode of a socket that its program has closed. */
const noInode = "0"

/** Another user's program listens on the port. The gateway's start then tries another one. */
export class OtherUsersPortError extends Error {
  constructor() {
    super(
      "Another user of this machine probably has Tessro open: ask them to quit it (Ctrl+Q) or to log out.",
    )
  }
}

/** Returns the ids of the processes that listen on a TCP port, from the kernel's own tables. */
export async function listenersFromProc(port: number): Promise<string[]> {
  const sockets = new Set((await listeningSockets(port)).map(({ inode }) => `socket:[${inode}]`))
  if (sockets.size === 0) return []
  const pids = (await readdir("/proc")).filter(name => /^\d+$/.test(name))
  const holds = await Promise.all(pids.map(pid => holdsOneOf(sockets, pid)))
  return pids.filter((_, index) => holds[index])
}

/**
 * Throws if another user's program listens on the port. Never throws without the kernel's tables, since nobody can tell
 * then.
 */
export async function assertOwnListener(port: number, user = process.getuid?.()): Promise<void> {
  if ((await listeningSockets(port)).some(({ uid }) => uid !== user)) throw new OtherUsersPortError()
}

/**
 * Throws unless this user's own program holds the other end of a connection to the port: the program that listened
 * there when the connection was made may have exited since. Never throws without the kernel's tables. Only the ports
 * are compared, since the tables write addresses in several forms.
 */
export async function assertOwnPeer(
  port: number,
  ownPort: number | undefined,
  user = process.getuid?.(),
): Promise<void> {
  const sockets = await allSockets()
  if (sockets.length === 0) return
  const ends = sockets.filter(
    ({ local, remote, inode }) => local === port && remote === ownPort && inode !== noInode,
  )
  if (ends.some(({ uid }) => uid !== user)) throw new OtherUsersPortError()
  if (ends.length === 0) throw new Error("WebSocket closed before handshake: nobody is at its other end")
}

const listeningSockets = async (port: number) =>
  (await allSockets()).filter(({ local, state }) => local === port && state === listeningState)

/** Returns an empty list if the tables can't be read. */
async function allSockets() {
  const tables = ["tcp", "tcp6"].map(table => readFile(`/proc/net/${table}`, "utf8").catch(() => ""))
  return (await Promise.all(tables)).flatMap(table =>
    table
      .trim()
      .split("\n")
      .slice(1)
      .map(line => {
        const [, local = "", remote = "", state, , , , uid, , inode] = line.trim().split(/\s+/)
        return { local: portIn(local), remote: portIn(remote), state, uid: Number(uid), inode }
      }),
  )
}

const portIn = (address: string) => Number.parseInt(address.split(":")[1] ?? "", 16)

/** Whether a process holds one of the sockets. False for other users' processes, which can't be inspected. */
async function holdsOneOf(sockets: Set<string>, pid: string): Promise<boolean> {
  const folder = `/proc/${pid}/fd`
  const files = await readdir(folder).catch(() => [])
  const targets = await Promise.all(files.map(file => readlink(`${folder}/${file}`).catch(() => "")))
  return targets.some(target => sockets.has(target))
}
