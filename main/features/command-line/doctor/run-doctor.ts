import { existsSync } from "node:fs"
import { setTimeout as delay } from "node:timers/promises"
import type { DoctorMode, DoctorResult } from "../../../../common/host/app.ts"
import type { UtilityProcess } from "../../../../shell/types.ts"
import { logger } from "../../../core/logger.ts"
import { messageOf } from "../../../core/text-of.ts"
import { getBrantlixEntryScript, getBrantlixPackageDir } from "../../../gateway/config/paths.ts"
import { doctorArgs, killDoctor, startDoctor } from "../../../gateway/process/start-doctor.ts"
import { collectOutput } from "./collect-output.ts"

const timeoutMs = 60_000
const outputLimit = 10 * 1024 * 1024
/** For output that is still on its way when the doctor has ended. */
const lastWordsMs = 1000

type Outcome = Omit<DoctorResult, "mode" | "command" | "cwd" | "durationMs">

/** Lets the gateway look for its own faults, or mend them. Never fails. */
export async function runBrantlixDoctor(mode: DoctorMode): Promise<DoctorResult> {
  const start = Date.now()
  const outcome = await examine(mode).catch(error => {
    logger.error(`Cannot run Brantlix doctor: ${messageOf(error)}`)
    return { success: false, exitCode: null, stdout: "", stderr: "", error: messageOf(error) }
  })
  return {
    mode,
    ...outcome,
    command: `brantlix ${doctorArgs[mode].join(" ")}`,
    cwd: getBrantlixPackageDir(),
    durationMs: Date.now() - start,
  }
}

async function examine(mode: DoctorMode): Promise<Outcome> {
  const entryScript = getBrantlixEntryScript()
  if (!existsSync(entryScript)) throw new Error(`Brantlix entry script not found at ${entryScript}`)
  return outcomeOf(await startDoctor(mode, "Brantlix doctor"))
}

function outcomeOf(child: UtilityProcess): Promise<Outcome> {
  const collect = (name: "stdout" | "stderr") =>
    collectOutput(child[name], outputLimit, () =>
      logger.warn(`Brantlix doctor ${name} exceeded ${outputLimit} bytes; truncating additional output`),
    )
  const stdout = collect("stdout")
  const stderr = collect("stderr")

  return new Promise(resolve => {
    const settle = (outcome: Omit<Outcome, "stdout" | "stderr">) => {
      clearTimeout(timer)
      resolve({ ...outcome, stdout: stdout.text(), stderr: stderr.text() })
    }
    const timer = setTimeout(() => {
      logger.error(`Brantlix doctor timed out after ${timeoutMs}ms`)
      killDoctor(child)
      settle({ success: false, exitCode: null, timedOut: true, error: `Timed out after ${timeoutMs}ms` })
    }, timeoutMs)
    child.once("error", error => {
      logger.error("Failed to spawn Brantlix doctor process:", error)
      settle({ success: false, exitCode: null, error: messageOf(error) })
    })
    child.once("exit", async code => {
      clearTimeout(timer)
      logger.info(`Brantlix doctor exited with code ${code}`)
      // What the doctor has started may hold its output open.
      await Promise.race([
        Promise.all([stdout.ended, stderr.ended]),
        delay(lastWordsMs, undefined, { ref: false }),
      ])
      settle({ success: code === 0, exitCode: code })
    })
  })
}
