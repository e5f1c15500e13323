import { execFileSync } from "node:child_process"
import { readdirSync, readFileSync } from "node:fs"

/** Kills a process and all its descendants. Synchronous, since an application that is exiting can't wait. */
export function killTreeNow(pid: number): void {
  if (process.platform === "win32") {
    quietly(() =>
      execFileSync("taskkill", ["/F", "/PID", String(pid), "/T"], { timeout: 5000, stdio: "ignore" }),
    )
    return
  }
  // The descendants are listed before the first process dies, since its children then lose their parent.
  for (const member of [pid, ...descendantsOf(pid)]) quietly(() => process.kill(member, "SIGKILL"))
}

function descendantsOf(pid: number): number[] {
  return childrenOf(pid).flatMap(child => [child, ...descendantsOf(child)])
}

export function childrenOf(pid: number): number[] {
  const list = process.platform === "linux" ? childrenFromProc(pid) : childrenFromPgrep(pid)
  return list.split(/\s+/).filter(Boolean).map(Number)
}

function childrenFromProc(pid: number): string {
  const tasks = quietly(() => readdirSync(`/proc/${pid}/task`)) ?? []
  return tasks
    .map(task => quietly(() => readFileSync(`/proc/${pid}/task/${task}/children`, "utf8")) ?? "")
    .join(" ")
}

function childrenFromPgrep(pid: number): string {
  const command = () => execFileSync("pgrep", ["-P", String(pid)], { timeout: 1000, stdio: "pipe" })
  return quietly(command)?.toString() ?? ""
}

/** Ignores errors, since the process may already have exited. */
function quietly<T>(task: () => T): T | undefined {
  try {
    return task()
  } catch {
    return undefined
  }
}
