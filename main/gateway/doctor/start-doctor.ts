import { existsSync } from "node:fs"
import type { DoctorMode } from "../../../common/host/app.ts"
import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { withConfigLock } from "../config/config-lock.ts"
import {
  getBrantlixConfigPath,
  getBrantlixEntryScript,
  getBrantlixPackageDir,
  getResourceBinDir,
} from "../config/paths.ts"
import { backUpFile } from "../config/quarantine-config.ts"
import { startGatewayCommand } from "../process/gateway-command.ts"
import { forceKillProcessTree } from "../process/stop-process-tree.ts"

export const doctorArgs: Record<DoctorMode, string[]> = {
  diagnose: ["doctor", "--non-interactive"],
  fix: ["doctor", "--fix", "--yes", "--non-interactive"],
}

/** Starts the doctor. Before a repair, copies the configuration, and throws if that fails. */
export async function startDoctor(mode: DoctorMode, name: string): Promise<UtilityProcess> {
  if (mode === "fix") {
    try {
      await withConfigLock(() => backUpFile(getBrantlixConfigPath()))
    } catch (error) {
      const reason = `the configuration could not be copied first: ${messageOf(error)}`
      throw new Error(`Nothing was changed, because ${reason}`, { cause: error })
    }
  }
  const args = doctorArgs[mode]
  logger.info(
    `Running ${name} (mode=${mode}, entry="${getBrantlixEntryScript()}", args="${args.join(" ")}", ` +
      `cwd="${getBrantlixPackageDir()}", bundledBin=${existsSync(getResourceBinDir()) ? "yes" : "no"})`,
  )
  return startGatewayCommand(args)
}

/** Ends a hanging doctor, with all processes that it started. */
export function killDoctor(child: UtilityProcess): void {
  const { pid } = child
  forceKillProcessTree(child)
  if (!pid || process.platform === "win32") return
  try {
    // Orphaned processes are no longer in the tree, but still in the doctor's process group.
    process.kill(-pid, "SIGKILL")
  } catch {
    // No process was left.
  }
}
