import { readdirSync, readFileSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"

const clients = ["psql", "mysql", "mariadb"]
/** Some databases are far away, and a client may have more statements than one. */
const patienceMs = 1500

/**
 * A database carries out to the end what its client has sent, also when that is gone: as with Ctrl+C, the client has to
 * call it back. The rest of the group waits meanwhile, or a shell would begin its next line; it is left stopped.
 */
export async function cancelStatements(group: number): Promise<void> {
  for (let waited = 0; waited < patienceMs; waited += 100) {
    const found = clientsIn(group)
    if (!found.length) return
    if (!waited) signal(-group, "SIGSTOP")
    found.forEach(interrupt)
    await wait(100)
  }
}

function clientsIn(group: number): number[] {
  if (process.platform !== "linux") return []
  return readdirSync("/proc")
    .map(Number)
    .filter(pid => pid && clients.includes(read(pid, "comm").trim()) && belongsTo(group, pid))
}

/** Also in a group of its own, as `timeout` and `sudo` make them. */
function belongsTo(group: number, pid: number): boolean {
  const status = statusOf(pid)
  return (
    status.state !== "Z" && (status.group === group || (status.parent > 1 && belongsTo(group, status.parent)))
  )
}

/** What `sudo` runs is another user's: it passes the signal on. */
function interrupt(pid: number) {
  const { parent } = statusOf(pid)
  if (signal(pid, "SIGINT")) signal(pid, "SIGCONT")
  else if (parent > 1) interrupt(parent)
}

function statusOf(pid: number) {
  // The name before them may hold anything.
  const [state, parent, group] = read(pid, "stat")
    .replace(/^.*\) /s, "")
    .split(" ")
  return { state, parent: Number(parent), group: Number(group) }
}

function read(pid: number, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, "utf8")
  } catch {
    // Ended in the meantime.
    return ""
  }
}

function signal(pid: number, name: NodeJS.Signals): boolean {
  try {
    return process.kill(pid, name)
  } catch {
    return false
  }
}
