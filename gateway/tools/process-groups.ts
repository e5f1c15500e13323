import { type ChildProcess, type SpawnOptions, spawn, spawnSync } from "node:child_process"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { endLeftovers, type Mark, newMark, watchGroups } from "./group-watcher.ts"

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
PATH=$2:$PATH
exec nice -n 5 "$0" -c "$1"`
/** What the `xdg-open` there opens for the user doesn't end with the command. */
const firstOnPath = join(import.meta.dirname, "first-on-path")

function commandLine(command: string): [program: string, args: string[]] {
  const shell = userShell()
  if (windows) return [shell, ["/d", "/s", "/c", `"${command}"`]]
  if (process.platform === "linux") return ["/bin/sh", ["-c", modestly, shell, command, firstOnPath]]
  return [shell, ["-c", command]]
}

/** They leave the command by themselves, and the user goes on in them. */
const isUsers = /(^|[;&|\n]\s*)(tmux|code)\s/

export function startGroup(command: string, options: SpawnOptions): ChildProcess {
  const [program, args] = commandLine(command)
  // The watcher is there first: this program may be killed while it starts the command.
  watchGroups(groups.keys())
  const mark = newMark()
  const child = spawn(program, args, {
    ...options,
    env: { ...options.env, ...(!isUsers.test(command) && mark) },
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

/**
 * As Ctrl+C does: a database carries out to the end what its client has sent, also when that is gone. All others wait
 * meanwhile, or a shell would begin its next line.
 */
const cancelStatements = `clients=$(pgrep -x -g $0 'psql|mysql|mariadb') || exit
kill -s STOP -- -$0
kill -s INT $clients
kill -s CONT $clients`

async function askToEnd(group: number) {
  const mark = groups.get(group)
  // Nothing else runs here meanwhile, so not for long.
  const asked = !windows && spawnSync("/bin/sh", ["-c", cancelStatements, String(group)], { timeout: 1000 })
  if (asked && asked.status === 0) await wait(300)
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
