import { cleanExtensionsFolder } from "../../plugins/install/clean-extensions.ts"
import type { MaintenanceStep } from "../types.ts"

export const cleanExtensionsStep: MaintenanceStep = {
  timing: "staleBuiltinExtensionCleanupMs",
  run: cleanExtensionsFolder,
  onFailure: { warn: "Failed to clean stale built-in extensions:" },
}
