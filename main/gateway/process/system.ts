import { execFile } from "node:child_process"
import { setTimeout as delay } from "node:timers/promises"
import { promisify } from "node:util"

/** What process control asks of the operating system, so that each platform's rules can be tested on any. */
export interface ProcessSystem {
  readonly platform: NodeJS.Platform
  /** Answers the command's standard output; fails when the command does. */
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
