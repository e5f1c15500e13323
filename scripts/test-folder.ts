import { mkdtempSync, rmSync } from "node:fs"
import { constants, tmpdir } from "node:os"
import { join } from "node:path"
import { endProcesses, killProcesses } from "../tests/kill-processes.ts"

/**
 * Gives this process, and all that it starts, a temporary folder of their own. When this process ends, even by Ctrl+C,
 * the folder is deleted, and every process that has it in its environment is killed.
 */
export function useTestFolder(): void {
  const folder = mkdtempSync(join(tmpdir(), "tessro-tests-"))
  process.env.TMPDIR = folder
  process.on("exit", () => {
    endProcesses(folder)
    rmSync(folder, { recursive: true, force: true, maxRetries: 50 })
  })
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.on(signal, () => {
      // SIGKILL comes only later: first, the test runner has to show the terminal's cursor again.
      killProcesses(folder, "everything", signal)
      endProcesses(folder, 2000)
      process.exit(128 + constants.signals[signal])
    })
  }
}
