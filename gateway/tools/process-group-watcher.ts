import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"

const markVariable = "BRANTLIX_COMMAND_OF"
const programMark = `${randomUUID()}/`
let commands = 0

/**
 * Returns the environment variable that marks all processes of one command. The mark is how those that have left the
 * group with `setsid` are found.
 */
export const newMark = () => ({ [markVariable]: `${programMark}${++commands}/` })
export type Mark = ReturnType<typeof newMark>

/**
 * Ends process groups. Reads them line by line, and the latest line counts. The input ends with this program, even if
 * that was killed. On Linux, it also ends all processes with the mark `$0`: only there can it read the environment of
 * others.
 */
const script = `marked() { grep -lsz "^$0" /proc/[0-9]*/environ | cut -d / -f 3; }
while read -r line; do groups=$line; done
all="$groups $(marked)"
[ "$(echo $all)" ] || exit
kill -s TERM -- $all
sleep 1
kill -s KILL -- $groups $(marked)`

let watcher: ChildProcess | undefined

const start = (mark: string, input: "pipe" | "ignore") =>
  spawn("/bin/sh", ["-c", script, `${markVariable}=${mark}`], {
    detached: true,
    stdio: [input, "ignore", "ignore"],
  }).on("error", () => {})

/**
 * Updates the groups that a small process beside this one (the watcher) ends when this program has ended, even if it
 * was killed. Windows has no process groups.
 */
export function watchGroups(groups: Iterable<number>) {
  if (process.platform === "win32") return
  if (!watcher) {
    watcher = start(programMark, "pipe")
    watcher.stdin!.on("error", () => {})
  }
  watcher.stdin!.write(`${[...groups].map(group => -group).join(" ")}\n`)
}

/**
 * Ends the processes that a command has left outside its group. Many test runners end on a signal, but their servers
 * don't.
 */
export function endLeftovers(mark: Mark) {
  if (process.platform !== "win32") start(mark[markVariable]!, "ignore").unref()
}
