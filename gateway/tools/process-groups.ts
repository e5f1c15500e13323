import { type ChildProcess, type SpawnOptions, spawn, spawnSync } from "node:child_process"
import { existsSync, openSync } from "node:fs"
import { delimiter, join } from "node:path"
import type { Writable } from "node:stream"
import { setTimeout as wait } from "node:timers/promises"
import { cancelStatements } from "./cancel-sql-statements.ts"
import { endLeftovers, type Mark, newMark, watchGroups } from "./process-group-watcher.ts"

const windows = process.platform === "win32"

/**
 * The process groups of all commands, with their marks. They have to end with the gateway, since nobody else ends what
 * a command has started.
 */
const groups = new Map<number, Mark>()
/**
 * Pending calls of `endGroup`. Each group gets only one SIGTERM: many programs take a second one for impatience, and
 * end without tidying up.
 */
const pendingEnds = new Map<number, Promise<void>>()
/**
 * Milliseconds. The time to tidy up between SIGTERM and SIGKILL: nobody else ends the servers that a test runner has
 * started, or its containers.
 */
const gracePeriodMs = 5000

function register(group: number, mark: Mark) {
  groups.set(group, mark)
  watchGroups(groups.keys())
}

function unregister(group: number) {
  if (groups.delete(group)) watchGroups(groups.keys())
}

/**
 * Returns the shell for commands: bash, which is what models write. In zsh, `--include=*.java` and `echo ===` fail, in
 * fish every loop and here-document. The variables of the user's own shell come from `terminalEnvironment`. In NixOS,
 * only SHELL says where bash is.
 */
export function commandShell(): string {
  if (windows) return process.env.ComSpec ?? "cmd.exe"
  const { SHELL = "" } = process.env
  return [SHELL, "/bin/bash"].find(shell => shell.endsWith("/bash") && existsSync(shell)) ?? "/bin/sh"
}

/**
 * Reads the command from a pipe, closes the pipe, and runs the command. As an argument, `pkill -f server; ./server &`
 * would find its own shell by that text, and end it, too. Arguments are also limited to 128 KB, which a file in a
 * here-document can exceed.
 */
const evalScript = 'eval "exec 3<&-; $(cat <&3)"'

/**
 * Starts a shell with low priority. If memory runs out, Linux kills processes with a score of 500 before the window,
 * which the browser gives 300. A command that uses all cores leaves the window its share by `nice`, or by `autogroup`
 * where Linux divides the cores between sessions.
 */
const lowPriorityScript = `echo 500 2>/dev/null >/proc/self/oom_score_adj
echo 5 2>/dev/null >/proc/self/autogroup
for folder in "$1"/*; do command -v "\${folder##*/}" >/dev/null && PATH=$folder:$PATH; done
exec nice -n 5 "$0" -c "$2"`
/**
 * Programs such as `xdg-open`: what they open for the user doesn't end with the command. Each one is only used if the
 * real one is installed.
 */
const shimFolder = join(import.meta.dirname, "path-shims")
/** PATH can't contain a folder with ":" in its name, so it gets the folder's open file descriptor. */
const shimPath = shimFolder.includes(delimiter)
  ? `/proc/${process.pid}/fd/${openSync(shimFolder, "r")}`
  : shimFolder

function commandLine(command: string, shell: string): [program: string, args: string[]] {
  if (windows) return [shell, ["/d", "/s", "/c", `"${command}"`]]
  if (process.platform === "linux") return ["/bin/sh", ["-c", lowPriorityScript, shell, shimPath, evalScript]]
  return [shell, ["-c", evalScript]]
}

/**
 * Starts a command in a process group of its own, which ends with the gateway at the latest. The command has no input,
 * and its output comes through pipes.
 */
export function startGroup(
  command: string,
  options: Pick<SpawnOptions, "cwd" | "env">,
  shell = commandShell(),
): ChildProcess {
  // The shell would leave the byte out, and so run another command than the one that was checked.
  if (command.includes("\0")) throw new Error("A command can't contain a zero byte")
  const [program, args] = commandLine(command, shell)
  // Starts the watcher first, since the gateway may be killed while it starts the command.
  watchGroups(groups.keys())
  const mark = newMark()
  const child = spawn(program, args, {
    ...options,
    env: { ...options.env, ...mark },
    stdio: ["ignore", "pipe", "pipe", "pipe"],
    detached: !windows,
    windowsVerbatimArguments: windows,
  })
  const input = child.stdio[3] as Writable
  // The write fails if the shell ends early. Unless the pipe is destroyed, it can delay the event "close".
  input.on("error", () => {}).end(command, () => input.destroy())
  const group = child.pid
  if (group) {
    register(group, mark)
    // If the command leaves a server behind with "&", the group stays registered, and ends with the gateway.
    child.once("close", () => unregisterWhenGone(group))
  }
  return child
}

function isGroupRunning(group: number): boolean {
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
    // The group has already ended.
  }
}

/** Ends a group: asks it first (SIGTERM), and kills what is still running after `gracePeriodMs`. */
export function endGroup(group: number): Promise<void> {
  const end = pendingEnds.get(group) ?? terminateGroup(group).finally(() => pendingEnds.delete(group))
  pendingEnds.set(group, end)
  return end
}

async function terminateGroup(group: number) {
  const mark = groups.get(group)
  await cancelStatements(group)
  signalGroup(group, "SIGTERM")
  if (!windows) signalGroup(group, "SIGCONT")
  for (let waited = 0; waited < gracePeriodMs && isGroupRunning(group); waited += 50) await wait(50)
  if (isGroupRunning(group)) signalGroup(group, "SIGKILL")
  if (mark) endLeftovers(mark)
  unregister(group)
}

/**
 * Ends all groups, but resolves after two seconds at the latest, since the application soon kills the gateway. The
 * watcher ends the rest.
 */
export const endAllGroups = () => Promise.race([Promise.all([...groups.keys()].map(endGroup)), wait(2000)])

function unregisterWhenGone(group: number) {
  if (!isGroupRunning(group)) unregister(group)
  else setTimeout(unregisterWhenGone, 10_000, group).unref()
}
