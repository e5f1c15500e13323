import { type ChildProcess, spawn } from "node:child_process"

/**
 * Reads the running groups, line by line, the latest line in place of those before. Its input ends with this
 * program, however that ended.
 */
const script = `while read -r line; do groups=$line; done
[ "$groups" ] || exit
kill -s TERM -- $groups
sleep 1
kill -s KILL -- $groups`

let watcher: ChildProcess | undefined

/** Has the groups ended by a small process beside this one, should this one be killed. Windows has no groups. */
export function watchGroups(groups: Iterable<number>) {
  if (process.platform === "win32") return
  if (!watcher) {
    watcher = spawn("/bin/sh", ["-c", script], { detached: true, stdio: ["pipe", "ignore", "ignore"] })
    watcher.on("error", () => {})
    watcher.stdin!.on("error", () => {})
  }
  watcher.stdin!.write(`${[...groups].map(group => -group).join(" ")}\n`)
}
