import { execFile } from "node:child_process"
import { setTimeout as delay } from "node:timers/promises"
import { promisify } from "node:util"

/**
 * The operating system as process control sees it. Tests replace it, to check each platform's rules on any platform.
 */
export interface ProcessSystem {
  readonly platform: NodeJS.Platform
  /** Resolves with the command's standard output. Rejects if the command fails. */
  run(command: string, args: string[], timeoutMs: number): Promise<string>
  kill(pid: number, signal: NodeJS.Signals | 0): void
  delay(ms: number): Promise<unknown>
}

export const realSystem: ProcessSystem = {
  platform: process.platform,
  async run(command, args, timeout) {
    const { stdout } = await promisify(execFile)(command, args, { timeout, windowsHide: true })
    return stdout
  },
  kill: (pid, signal) => process.kill(pid, signal),
  delay: ms => delay(ms),
}
