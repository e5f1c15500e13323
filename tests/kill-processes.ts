import { readdirSync, readFileSync } from "node:fs"

const processes = {
  "the gateway": (command: string) => command.includes("brantlix.mjs") && !command.includes("\0acp\0"),
  "the agent's process": (command: string) => command.includes("brantlix.mjs\0acp\0"),
  everything: () => true,
}

export type ProcessName = keyof typeof processes

/**
 * Sends a signal to all processes with this text in their environment. A folder that only one test uses marks
 * everything that the test has started, however indirectly. Returns whether there were any. The signal 0 only checks.
 */
export function killProcesses(
  mark: string,
  name: ProcessName = "everything",
  signal: NodeJS.Signals | 0 = "SIGKILL",
): boolean {
  let hasFound = false
  for (const pid of readdirSync("/proc").filter(entry => /^\d+$/.test(entry))) {
    try {
      const isMarked = readFileSync(`/proc/${pid}/environ`, "utf8").includes(mark)
      if (!isMarked || !processes[name](readFileSync(`/proc/${pid}/cmdline`, "utf8"))) continue
      process.kill(Number(pid), signal)
      hasFound = true
    } catch {
      // The process has just ended, or is another user's.
    }
  }
  return hasFound
}

const pause = () => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5)

/** Kills the marked processes, and what they start in the meantime. Before that, waits `graceMs` for them to end. */
export function endProcesses(mark: string, graceMs = 0): void {
  const end = Date.now() + graceMs
  const isAnyAlive = () => killProcesses(mark, "everything", 0)
  while (Date.now() < end && isAnyAlive()) pause()
  while (killProcesses(mark)) pause()
}
