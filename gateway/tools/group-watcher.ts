import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"

const name = "BRANTLIX_COMMAND_OF"

/** In the environment of every command: by this, one that left its group with `setsid` is found again. */
export const mark = { [name]: randomUUID() }

/**
 * Reads the running groups, line by line, the latest line in place of those before. Its input ends with this
 * program, however that ended. Only Linux tells the environment of other processes.
 */
const script = `marked() { grep -lsz "^$0$" /proc/[0-9]*/environ | cut -d / -f 3; }
while read -r line; do groups=$line; done
all="$groups $(marked)"
[ "$(echo $all)" ] || exit
kill -s TERM -- $all
sleep 1
kill -s KILL -- $groups $(marked)`

let watcher: ChildProcess | undefined

/** Has the groups ended by a small process beside this one, should this one be killed. Windows has no groups. */
export function watchGroups(groups: Iterable<number>) {
  if (process.platform === "win32") return
  if (!watcher) {
    const args = ["-c", script, `${name}=${mark[name]}`]
    watcher = spawn("/bin/sh", args, { detached: true, stdio: ["pipe", "ignore", "ignore"] })
    watcher.on("error", () => {})
    watcher.stdin!.on("error", () => {})
  }
  watcher.stdin!.write(`${[...groups].map(group => -group).join(" ")}\n`)
}
