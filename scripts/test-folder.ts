import { mkdtempSync, rmSync } from "node:fs"
import { constants, tmpdir } from "node:os"
import { join } from "node:path"
import { endProcesses, killProcesses } from "../tests/kill-processes.ts"

/**
 * Gives this process and all that it starts a temporary folder of their own. However it ends, the folder goes with it,
 * and so does every process that has the folder in its environment.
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
      // Not killed at once: the test runner has hidden the terminal's cursor.
      killProcesses(folder, "everything", signal)
      endProcesses(folder, 2000)
      process.exit(128 + constants.signals[signal])
    })
  }
}
