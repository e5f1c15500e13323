import { readdir, readFile, readlink } from "node:fs/promises"

const listening = "0A"

/** Who listens on a TCP port, from the kernel's own tables. */
export async function listenersFromProc(port: number): Promise<string[]> {
  const sockets = new Set((await Promise.all(["tcp", "tcp6"].map(table => socketsOf(table, port)))).flat())
  if (sockets.size === 0) return []
  const pids = (await readdir("/proc")).filter(name => /^\d+$/.test(name))
  const holds = await Promise.all(pids.map(pid => holdsOneOf(sockets, pid)))
  return pids.filter((_, index) => holds[index])
}

async function socketsOf(table: string, port: number): Promise<string[]> {
  const text = await readFile(`/proc/net/${table}`, "utf8").catch(() => "")
  const portInHex = port.toString(16).toUpperCase().padStart(4, "0")
  return text.split("\n").flatMap(line => {
    const columns = line.trim().split(/\s+/)
    const isOurs = columns[1]?.endsWith(`:${portInHex}`) && columns[3] === listening
    return isOurs ? [`socket:[${columns[9]}]`] : []
  })
}

/** Other users' processes cannot be looked into; they count as holding nothing. */
async function holdsOneOf(sockets: Set<string>, pid: string): Promise<boolean> {
  const folder = `/proc/${pid}/fd`
  const files = await readdir(folder).catch(() => [])
  const targets = await Promise.all(files.map(file => readlink(`${folder}/${file}`).catch(() => "")))
  return targets.some(target => sockets.has(target))
}
