import { existsSync } from "node:fs"
import { setTimeout as delay } from "node:timers/promises"
import type { DoctorMode, DoctorResult } from "../../../common/host/app.ts"
import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { getBrantlixEntryScript, getBrantlixPackageDir } from "../config/paths.ts"
import { collectOutput } from "./collect-output.ts"
import { doctorArgs, killDoctor, startDoctor } from "./start-doctor.ts"

const maxOutputBytes = 10 * 1024 * 1024
/** Milliseconds. How long to wait after the doctor's exit for output that is still on its way. */
const outputGraceMs = 1000

type Outcome = Omit<DoctorResult, "mode" | "command" | "cwd" | "durationMs">

interface Options {
  /** What log lines call the doctor. */
  name?: string
  timeoutMs?: number
}

/** Runs the gateway's doctor, which looks for faults, or repairs them. Never rejects. */
export async function runBrantlixDoctor(
  mode: DoctorMode,
  { name = "Brantlix doctor", timeoutMs = 60_000 }: Options = {},
): Promise<DoctorResult> {
  const start = Date.now()
  const outcome = await runToEnd(mode, name, timeoutMs).catch(error => {
    logger.error(`Cannot run ${name}: ${messageOf(error)}`)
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

async function runToEnd(mode: DoctorMode, name: string, timeoutMs: number): Promise<Outcome> {
  const entryScript = getBrantlixEntryScript()
  if (!existsSync(entryScript)) throw new Error(`Brantlix entry script not found at ${entryScript}`)
  return outcomeOf(await startDoctor(mode, name), name, timeoutMs)
}

function outcomeOf(child: UtilityProcess, name: string, timeoutMs: number): Promise<Outcome> {
  const collect = (stream: "stdout" | "stderr") =>
    collectOutput(child[stream], maxOutputBytes, () =>
      logger.warn(`${name} ${stream} exceeded ${maxOutputBytes} bytes; truncating additional output`),
    )
  const stdout = collect("stdout")
  const stderr = collect("stderr")
  // Limited in time, since a process that the doctor has started may hold its output open.
  const waitForOutput = () =>
    Promise.race([Promise.all([stdout.ended, stderr.ended]), delay(outputGraceMs, undefined, { ref: false })])

  return new Promise(resolve => {
    const resolveWith = (outcome: Omit<Outcome, "stdout" | "stderr">) => {
      clearTimeout(timer)
      resolve({ ...outcome, stdout: stdout.text(), stderr: stderr.text() })
    }
    let hasTimedOut = false
    const timer = setTimeout(async () => {
      hasTimedOut = true
      logger.error(`${name} timed out after ${timeoutMs}ms`)
      killDoctor(child)
      await waitForOutput()
      resolveWith({ success: false, exitCode: null, timedOut: true, error: `Timed out after ${timeoutMs}ms` })
    }, timeoutMs)
    child.once("error", error => {
      logger.error(`Failed to spawn ${name} process:`, error)
      resolveWith({ success: false, exitCode: null, error: messageOf(error) })
    })
    child.once("exit", async code => {
      clearTimeout(timer)
      logger.info(`${name} exited with code ${code}`)
      if (hasTimedOut) return
      await waitForOutput()
      resolveWith({ success: code === 0, exitCode: code })
    })
  })
}
