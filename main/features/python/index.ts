import { mkdir } from "node:fs/promises"
import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"
import { getResourceBinDir } from "../../gateway/config/paths.ts"
import { applyRecordedPythonDir } from "./fallback-record.ts"
import { keepInstalledUv } from "./find-uv.ts"

/**
 * Provides Python for the agents' skills and tools, so that the user needs none. Whenever the gateway starts,
 * `ensureManagedPythonInBackground` installs a missing one.
 */
export const python: Feature = {
  name: "python",
  host: () => ({
    uv: lazyActions(
      ["installAll", "resetPython"],
      async () => (await import("./python-service.ts")).uvActions,
    ),
  }),
  async start() {
    await applyRecordedPythonDir()
    // The gateway gets this folder in its `PATH` only if it exists when the gateway starts. uv may be installed there
    // later.
    await mkdir(getResourceBinDir(), { recursive: true })
    await keepInstalledUv()
  },
  stop: async () => (await import("./installation.ts")).stopInstallation(),
}
