import { type ChildProcess, type SpawnOptions, spawn, spawnSync } from "node:child_process"
import { openSync } from "node:fs"
import { delimiter, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { cancelStatements } from "./cancel-sql-statements.ts"
import { endLeftovers, type Mark, newMark, watchGroups } from "./process-group-watcher.ts"

const windows = process.platform === "win32"

/**
 * Commands run in process groups of their own, so that what they start ends with them: nobody else ends these
 * processes when this program stops.
 */
const groups = new Map<number, Mark>()
/** Asked once: many programs take a second request for impatience, and end without tidying up. */
const ending = new Map<number, Promise<void>>()
/** To tidy up: nobody else ends the servers that a test runner started, or its containers. */
const patienceMs = 5000

function add(group: number, mark: Mark) {
  groups.set(group, mark)
  watchGroups(groups.keys())
}

function forget(group: number) {
  if (groups.delete(group)) watchGroups(groups.keys())
}

export const userShell = () => (windows ? (process.env.ComSpec ?? "cmd.exe") : process.env.SHELL || "/bin/sh")

/**
 * When memory runs out, Linux ends what is marked so before the window, which the browser marks with 300. And a command
 * that takes all cores leaves the window its share: where Linux shares them out by sessions, the second line counts.
 */
const modestly = `echo 500 2>/dev/null >/proc/self/oom_score_adj
echo 5 2>/dev/null >/proc/self/autogroup
for folder in "$2"/*; do command -v "\${folder##*/}" >/dev/null && PATH=$folder:$PATH; done
exec nice -n 5 "$0" -c "$1"`
/** What the programs there open for the user doesn't end with the command. Each stands in for an installed one. */
const programs = join(import.meta.dirname, "path-shims")
/** PATH can't name a folder with ":" in its name, but the way to it through this program. */
const firstOnPath = programs.includes(delimiter)
  ? `/proc/${process.pid}/fd/${openSync(programs, "r")}`
  : programs

function commandLine(command: string): [program: string, args: string[]] {
  const shell = userShell()
  if (windows) return [shell, ["/d", "/s", "/c", `"${command}"`]]
  if (process.platform === "linux") return ["/bin/sh", ["-c", modestly, shell, command, firstOnPath]]
  return [shell, ["-c", command]]
}

export function startGroup(command: string, options: SpawnOptions): ChildProcess {
  const [program, args] = commandLine(command)
  // The watcher is there first: this program may be killed while it starts the command.
  watchGroups(groups.keys())
  const mark = newMark()
  const child = spawn(program, args, {
    ...options,
    env: { ...options.env, ...mark },
    detached: !windows,
    windowsVerbatimArguments: windows,
  })
  const group = child.pid
  if (group) {
    add(group, mark)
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
export function endGroup(group: number): Promise<void> {
  const end = ending.get(group) ?? askToEnd(group).finally(() => ending.delete(group))
  ending.set(group, end)
  return end
}

async function askToEnd(group: number) {
  const mark = groups.get(group)
  await cancelStatements(group)
  signalGroup(group, "SIGTERM")
  if (!windows) signalGroup(group, "SIGCONT")
  for (let waited = 0; waited < patienceMs && isRunning(group); waited += 50) await wait(50)
  if (isRunning(group)) signalGroup(group, "SIGKILL")
  if (mark) endLeftovers(mark)
  forget(group)
}

/** What takes longer is left to the watcher: the application soon makes this program end. */
export const endAllGroups = () => Promise.race([Promise.all([...groups.keys()].map(endGroup)), wait(2000)])

function forgetWhenGone(group: number) {
  if (!isRunning(group)) forget(group)
  else setTimeout(forgetWhenGone, 10_000, group).unref()
}
