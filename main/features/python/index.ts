import { mkdir } from "node:fs/promises"
import { loadedOnUse } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"
import { getResourceBinDir } from "../../gateway/config/paths.ts"
import { applyRecordedPythonDir } from "./fallback-record.ts"

/** A Python for the agents' skills and tools, so that the user needs none. The gateway's start looks after it. */
export const python: Feature = {
  name: "python",
  host: () => ({
    uv: loadedOnUse(["installAll", "resetPython"], async () => (await import("./host.ts")).uvActions),
  }),
  async start() {
    await applyRecordedPythonDir()
    // The gateway gets this folder on its search path only when it is there at its start. uv may come later.
    await mkdir(getResourceBinDir(), { recursive: true })
  },
  stop: async () => (await import("./installation.ts")).stopInstallation(),
}
