import { logger } from "../../core/logger.ts"
import { runBrantlixDoctor } from "./run-doctor.ts"

/**
 * Lets the gateway repair its own configuration. Returns whether that succeeded, so that another start is worth a try.
 * Never rejects.
 */
export async function runDoctorRepair(): Promise<boolean> {
  const name = "Brantlix doctor repair"
  const { success, stdout, stderr } = await runBrantlixDoctor("fix", { name, timeoutMs: 120_000 })
  for (const line of linesOf(stdout)) logger.debug(`[Gateway doctor stdout] ${line}`)
  for (const line of linesOf(stderr)) logger.warn(`[Gateway doctor stderr] ${line}`)
  return success
}

const linesOf = (text: string) =>
  text
    .split("\n")
    .map(line => line.trim())
    .filter(Boolean)
