import { getBrantlixPackageRealDir } from "../../config/paths.ts"
import { runCachedMaintenanceTask } from "../../maintenance/cache/run-cached.ts"
import { dirSignature } from "../../maintenance/cache/signatures.ts"
import { cleanStalePluginRuntimeDeps, getRuntimeDepsDir } from "../../maintenance/cleanups/runtime-deps.ts"
import type { MaintenanceStep } from "../types.ts"

const name = "runtime-deps-cleanup"

export const cleanRuntimeDepsStep: MaintenanceStep = {
  timing: "runtimeDepsCleanupMs",
  async run({ maintenance, packageDir }) {
    const runtimeDepsDir = getRuntimeDepsDir()
    maintenance[name] = await runCachedMaintenanceTask({
      name,
      packageDir,
      readInputs: () => ({
        currentBrantlixDir: getBrantlixPackageRealDir(),
        runtimeDepsDir,
        runtimeDepsDirSignature: dirSignature(runtimeDepsDir),
      }),
      run: async () => (await cleanStalePluginRuntimeDeps()).failed === 0,
    })
  },
  onFailure: { warn: "Failed to clean stale Brantlix plugin runtime deps:" },
}
