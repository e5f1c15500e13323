import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"

const name = "BRANTLIX_COMMAND_OF"
const program = `${randomUUID()}/`
let commands = 0

/** In the environment of each command: by this, what left its group with `setsid` is found again. */
export const newMark = () => ({ [name]: `${program}${++commands}/` })
export type Mark = ReturnType<typeof newMark>

/**
 * Reads the running groups, line by line, the latest line in place of those before. Its input ends with this
 * program, however that ended. Only Linux tells the environment of other processes.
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
  spawn("/bin/sh", ["-c", script, `${name}=${mark}`], {
    detached: true,
    stdio: [input, "ignore", "ignore"],
  }).on("error", () => {})

/** Has the groups ended by a small process beside this one, should this one be killed. Windows has no groups. */
export function watchGroups(groups: Iterable<number>) {
  if (process.platform === "win32") return
  if (!watcher) {
    watcher = start(program, "pipe")
    watcher.stdin!.on("error", () => {})
  }
  watcher.stdin!.write(`${[...groups].map(group => -group).join(" ")}\n`)
}

/** Ends what a command has left outside of its group: many test runners end by a signal, but not their servers. */
export function endLeftovers(mark: Mark) {
  if (process.platform !== "win32") start(mark[name]!, "ignore").unref()
}
