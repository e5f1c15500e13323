import { cleanPluginsFolder } from "../../plugins/install/clean-plugins-folder.ts"
import type { MaintenanceStep } from "../types.ts"

export const cleanPluginsStep: MaintenanceStep = {
  timing: "staleBuiltinExtensionCleanupMs",
  run: cleanPluginsFolder,
  onFailure: { warn: "Failed to clean stale built-in extensions:" },
}
