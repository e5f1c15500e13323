import { readdirSync, readFileSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"

const clients = ["psql", "vacuumdb", "reindexdb", "clusterdb", "mysql", "mariadb"]
/** Milliseconds. Some databases are far away, and a client may have several statements to cancel. */
const cancelTimeoutMs = 1500

/**
 * Cancels the statements of the database clients in a group. A database completes a statement even if its client is
 * gone, unless the client cancels it, as with Ctrl+C. The rest of the group is paused first, or a shell would start its
 * next line. It is still paused when this resolves.
 */
export async function cancelStatements(group: number): Promise<void> {
  for (let waited = 0; waited < cancelTimeoutMs; waited += 100) {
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

/**
 * Whether a process belongs to a group, itself or through its parents: `timeout` and `sudo` create groups of their own.
 */
function belongsTo(group: number, pid: number): boolean {
  const status = statusOf(pid)
  return (
    status.state !== "Z" && (status.group === group || (status.parent > 1 && belongsTo(group, status.parent)))
  )
}

/**
 * Sends what Ctrl+C sends. A process that `sudo` runs belongs to another user, so `sudo` gets the signal and passes it
 * on.
 */
function interrupt(pid: number) {
  const { parent } = statusOf(pid)
  if (signal(pid, "SIGINT")) signal(pid, "SIGCONT")
  else if (parent > 1) interrupt(parent)
}

function statusOf(pid: number) {
  // The name of the process stands in front, in brackets, and can contain anything.
  const [state, parent, group] = read(pid, "stat")
    .replace(/^.*\) /s, "")
    .split(" ")
  return { state, parent: Number(parent), group: Number(group) }
}

function read(pid: number, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, "utf8")
  } catch {
    // The process has ended in the meantime.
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
