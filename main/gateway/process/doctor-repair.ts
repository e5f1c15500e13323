import { existsSync } from "node:fs"
import type { Readable } from "node:stream"
import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import {
  getBrantlixConfigPath,
  getBrantlixEntryScript,
  getBrantlixPackageDir,
  getResourceBinDir,
} from "../config/paths.ts"
import { keepCopyAside } from "../config/set-aside.ts"
import { startGatewayCommand } from "./gateway-command.ts"
import { forceKillProcessTree } from "./stop-process-tree.ts"

const repairArgs = ["doctor", "--fix", "--yes", "--non-interactive"]
const timeoutMs = 120_000

/** Lets the gateway mend its own configuration; true when its next start can work. Never fails. */
export async function runDoctorRepair(): Promise<boolean> {
  const entryScript = getBrantlixEntryScript()
  if (!existsSync(entryScript)) {
    logger.error(`Cannot run Brantlix doctor repair: entry script not found at ${entryScript}`)
    return false
  }
  try {
    await keepCopyAside(getBrantlixConfigPath())
  } catch (error) {
    logger.error("Brantlix doctor repair not started: the configuration could not be copied first:", error)
    return false
  }
  return outcomeOf(startDoctor(entryScript))
}

function startDoctor(entryScript: string): UtilityProcess {
  logger.info(
    `Running Brantlix doctor repair (entry="${entryScript}", args="${repairArgs.join(" ")}", ` +
      `cwd="${getBrantlixPackageDir()}", bundledBin=${existsSync(getResourceBinDir()) ? "yes" : "no"})`,
  )
  const child = startGatewayCommand(repairArgs)
  logLines(child.stdout, line => logger.debug(`[Gateway doctor stdout] ${line}`))
  logLines(child.stderr, line => logger.warn(`[Gateway doctor stderr] ${line}`))
  return child
}

function outcomeOf(child: UtilityProcess): Promise<boolean> {
  return new Promise(resolve => {
    const settle = (isRepaired: boolean) => {
      clearTimeout(timer)
      resolve(isRepaired)
    }
    const timer = setTimeout(() => {
      logger.error(`Brantlix doctor repair timed out after ${timeoutMs}ms`)
      settle(false)
      forceKillProcessTree(child)
    }, timeoutMs)
    child.once("error", error => {
      logger.error("Failed to spawn Brantlix doctor repair process:", error)
      settle(false)
    })
    child.once("exit", code => {
      if (code === 0) logger.info("Brantlix doctor repair completed successfully")
      else logger.warn(`Brantlix doctor repair exited (code=${code})`)
      settle(code === 0)
    })
  })
}

function logLines(output: Readable | null, log: (line: string) => void): void {
  output?.setEncoding("utf8")
  output?.on("data", (text: string) => {
    for (const line of text.split(/\r?\n/)) if (line.trim()) log(line.trim())
  })
}
