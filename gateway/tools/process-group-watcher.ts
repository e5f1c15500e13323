import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"

const markVariable = "BRANTLIX_COMMAND_OF"
/** The beginning of all marks of this gateway. */
const gatewayMark = `${randomUUID()}/`
let commandCount = 0

/**
 * Returns the environment variable that marks all processes of one command. The mark is how those that have left the
 * group with `setsid` are found.
 */
export const newMark = () => ({ [markVariable]: `${gatewayMark}${++commandCount}/` })
export type Mark = ReturnType<typeof newMark>

/**
 * Waits until its input ends, then ends the process groups in the last line and, on Linux, all processes whose mark
 * begins with `$0`: only there can it read the environment of others. The watcher's input ends with the gateway, even
 * if that is killed. For a single command, `endLeftovers` gives no input, so the script acts immediately.
 */
const script = `marked() { grep -lsz "^$0" /proc/[0-9]*/environ | cut -d / -f 3; }
while read -r line; do groups=$line; done
all="$groups $(marked)"
[ "$(echo $all)" ] || exit
kill -s TERM -- $all
sleep 1
kill -s KILL -- $groups $(marked)`

let watcher: ChildProcess | undefined

const startEndScript = (mark: string, input: "pipe" | "ignore") =>
  spawn("/bin/sh", ["-c", script, `${markVariable}=${mark}`], {
    detached: true,
    stdio: [input, "ignore", "ignore"],
  }).on("error", () => {})

/**
 * Replaces the list of groups that the watcher has to end. The watcher is a small process beside the gateway, and acts
 * when that has ended, even if it was killed. Windows has no process groups.
 */
export function watchGroups(groups: Iterable<number>) {
  if (process.platform === "win32") return
  if (!watcher) {
    watcher = startEndScript(gatewayMark, "pipe")
    watcher.stdin!.on("error", () => {})
  }
  watcher.stdin!.write(`${[...groups].map(group => -group).join(" ")}\n`)
}

/**
 * Ends the processes that a command has left outside its group. Many test runners end on a signal, but their servers
 * don't.
 */
export function endLeftovers(mark: Mark) {
  if (process.platform !== "win32") startEndScript(mark[markVariable]!, "ignore").unref()
}
