import { type ChildProcess, fork } from "node:child_process"
import { textOf } from "../../core/text-of.ts"
import { getCliForkOptions } from "../../gateway/process/cli-fork-options.ts"
import { acpLog } from "./acp-log.ts"

const killTimeoutMs = 2000

export function forkAcpChild(): ChildProcess {
  const { modulePath, args, options } = getCliForkOptions(["acp"])
  // Detached, since Ctrl+C in a terminal reaches the whole process group, and the application ends its children in its
  // own order.
  const child = fork(modulePath, args, { ...options, detached: process.platform !== "win32" })
  // Registered immediately: an "error" event without a listener would end the application.
  child.on("error", error => acpLog.error(`ACP process error: ${textOf(error)}`))
  return child
}

/** Resolves with the child's exit code: null if a signal ended the child, and null or negative if it never started. */
export function exitOf(child: ChildProcess): Promise<number | null> {
  if (child.exitCode !== null || child.signalCode !== null) return Promise.resolve(child.exitCode)
  return new Promise(resolve => {
    child.once("exit", resolve)
    child.once("error", () => child.pid === undefined && resolve(null))
  })
}

/** Asks the child to end, and kills it after a timeout. Resolves when it has exited. */
export async function endChild(child: ChildProcess): Promise<void> {
  if (child.pid === undefined) return
  const exited = exitOf(child)
  child.stdin?.end()
  child.kill()
  const timer = setTimeout(() => child.kill("SIGKILL"), killTimeoutMs)
  await exited
  clearTimeout(timer)
}
