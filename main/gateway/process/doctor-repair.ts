import { existsSync } from "node:fs"
import type { Readable } from "node:stream"
import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { getBrantlixEntryScript } from "../config/paths.ts"
import { killDoctor, startDoctor } from "./start-doctor.ts"

const timeoutMs = 120_000

/** Lets the gateway mend its own configuration; true when its next start can work. Never fails. */
export async function runDoctorRepair(): Promise<boolean> {
  const entryScript = getBrantlixEntryScript()
  if (!existsSync(entryScript)) {
    logger.error(`Cannot run Brantlix doctor repair: entry script not found at ${entryScript}`)
    return false
  }
  try {
    const child = await startDoctor("fix", "Brantlix doctor repair")
    logLines(child.stdout, line => logger.debug(`[Gateway doctor stdout] ${line}`))
    logLines(child.stderr, line => logger.warn(`[Gateway doctor stderr] ${line}`))
    return await outcomeOf(child)
  } catch (error) {
    logger.error("Brantlix doctor repair not started:", error)
    return false
  }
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
      killDoctor(child)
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
