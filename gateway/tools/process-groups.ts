import { type ChildProcess, type SpawnOptions, spawn, spawnSync } from "node:child_process"
import { mark, watchGroups } from "./group-watcher.ts"

const windows = process.platform === "win32"

/**
 * Commands run in process groups of their own, so that what they start ends with them: nobody else ends these
 * processes when this program stops.
 */
const groups = new Set<number>()

function add(group: number) {
  groups.add(group)
  watchGroups(groups)
}

function forget(group: number) {
  if (groups.delete(group)) watchGroups(groups)
}

export const userShell = () => (windows ? (process.env.ComSpec ?? "cmd.exe") : process.env.SHELL || "/bin/sh")

/**
 * When memory runs out, Linux ends what is marked so before the window, which the browser marks with 300. And a command
 * that takes all cores leaves the window its share: where Linux shares them out by sessions, the second line counts.
 */
const modestly = `echo 500 2>/dev/null >/proc/self/oom_score_adj
echo 5 2>/dev/null >/proc/self/autogroup
exec nice -n 5 "$0" -c "$1"`

function commandLine(command: string): [program: string, args: string[]] {
  const shell = userShell()
  if (windows) return [shell, ["/d", "/s", "/c", `"${command}"`]]
  if (process.platform === "linux") return ["/bin/sh", ["-c", modestly, shell, command]]
  return [shell, ["-c", command]]
}

export function startGroup(command: string, options: SpawnOptions): ChildProcess {
  const [program, args] = commandLine(command)
  // The watcher is there first: this program may be killed while it starts the command.
  watchGroups(groups)
  const child = spawn(program, args, {
    ...options,
    env: { ...options.env, ...mark },
    detached: !windows,
    windowsVerbatimArguments: windows,
  })
  const group = child.pid
  if (group) {
    add(group)
    // A server left behind by a command with "&" lives on until this program ends.
    child.once("close", () => forgetWhenGone(group))
  }
  return child
}

export function isRunning(group: number): boolean {
  try {
    process.kill(windows ? group : -group, 0)
    return true
  } catch {
    return false
  }
}

function signalGroup(group: number, signal: NodeJS.Signals) {
  if (windows) {
    spawnSync("taskkill", ["/pid", String(group), "/t", "/f"])
    return
  }
  try {
    process.kill(-group, signal)
  } catch {
    // Ended by itself in the meantime.
  }
}

/** Asks the group to end, and makes it end when its time is up. */
export async function endGroup(group: number, patienceMs = 1000) {
  signalGroup(group, "SIGTERM")
  for (let waited = 0; waited < patienceMs && isRunning(group); waited += 50) {
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  if (isRunning(group)) signalGroup(group, "SIGKILL")
  forget(group)
}

export const endAllGroups = () => Promise.all([...groups].map(group => endGroup(group)))

function forgetWhenGone(group: number) {
  if (!isRunning(group)) forget(group)
  else setTimeout(forgetWhenGone, 10_000, group).unref()
}
