import { logger } from "../../../core/logger.ts"
import { textOf } from "../../../core/text-of.ts"
import { LifecycleSupersededError } from "../lifecycle-epoch.ts"
import { sleep } from "../sleep.ts"
import type { StartupStderr } from "../stderr-log.ts"
import type { GatewayTimings } from "../timings.ts"
import { connectWithStartupRetry } from "./connect-retry.ts"
import { classifyStartupFailure, detectWindowsProcessInitFailure } from "./start-failures.ts"

const maxAttempts = 3
const ownedReadyRetries = 10

export interface StartSteps {
  port: number
  platform: NodeJS.Platform
  timings: GatewayTimings
  stderr: StartupStderr
  hasOwnedProcess(): boolean
  findExistingGateway(): Promise<{ port: number } | null>
  connect(port: number): Promise<void>
  onConnectedToExistingGateway(): void
  onConnectedToManagedGateway(): void
  waitForPortFree(): Promise<void>
  killPortConflicts(): Promise<unknown>
  beforeManagedProcessSpawn(): Promise<void>
  startProcess(): Promise<void>
  waitForReady(signal: AbortSignal, retries?: number): Promise<void>
  recoverOwnedProcess(): Promise<void>
  runDoctorRepair(): Promise<boolean>
  onDoctorRepairSuccess(): void
}

/** Records the current step. Throws if a stop or a newer start has superseded the flow. */
export type StepMarker = (step: string) => void

export async function runStartAttempts(steps: StartSteps, mark: StepMarker, signal: AbortSignal) {
  const { timings } = steps
  let configRepairAttempted = false
  let windowsRetried = false

  const run = async <T>(step: string, action: () => Promise<T>) => {
    mark(step)
    const result = await action()
    mark(step)
    return result
  }
  const connect = async (step: string, port: number) => {
    mark(step)
    await connectWithStartupRetry({
      connect: () => steps.connect(port),
      beforeAttempt: () => mark("start/connect-retry"),
      retryDelaysMs: timings.connectRetryDelays,
    })
    mark(step)
  }

  /**
   * Tries to use the process of an earlier start, which is still running. If it doesn't become ready, ends it and
   * returns false.
   */
  async function reconnectOwnedProcess() {
    logger.info(
      "Owned Gateway process still alive (likely in-process restart); waiting for it to become ready",
    )
    try {
      await run("start/wait-ready-owned", () => steps.waitForReady(signal, ownedReadyRetries))
      await connect("start/connect-owned", steps.port)
      steps.onConnectedToExistingGateway()
      return true
    } catch (error) {
      if (error instanceof LifecycleSupersededError) throw error
      logger.warn(`Owned Gateway process did not become ready; recovering stale process: ${textOf(error)}`)
      await run("start/recover-owned", steps.recoverOwnedProcess)
      return false
    }
  }

  async function attemptStart() {
    logger.debug("Checking for existing Gateway...")
    const existing = await run("start/find-existing", steps.findExistingGateway)
    if (existing) {
      logger.debug(`Found existing Gateway on port ${existing.port}`)
      await connect("start/connect-existing", existing.port)
      steps.onConnectedToExistingGateway()
      return true
    }
    if (steps.hasOwnedProcess()) return reconnectOwnedProcess()

    logger.debug("No existing Gateway found, starting new process...")
    if (steps.platform === "win32") await run("start/wait-port", steps.waitForPortFree)
    await run("start/force-kill-port-conflicts", steps.killPortConflicts)
    await run("start/before-managed-process-spawn", steps.beforeManagedProcessSpawn)
    await run("start/start-process", steps.startProcess)
    await run("start/wait-ready", () => steps.waitForReady(signal))
    await connect("start/connect", steps.port)
    steps.onConnectedToManagedGateway()
    return true
  }

  /** Resolves if another attempt is worthwhile, otherwise rejects with the error. */
  async function prepareRetry(startupError: unknown, attempt: number) {
    if (signal.aborted) throw new LifecycleSupersededError("Gateway startup cancelled")
    if (startupError instanceof LifecycleSupersededError) throw startupError
    const decision = classifyStartupFailure({
      startupError,
      startupStderrLines: steps.stderr.lines,
      configRepairAttempted,
      attempt,
      maxAttempts,
    })
    if (decision === "repair") {
      configRepairAttempted = true
      logger.warn(
        "Detected invalid Brantlix config during Gateway startup; running doctor repair before retry",
      )
      if (await run("start/doctor-repair", steps.runDoctorRepair)) {
        logger.info("Brantlix doctor repair completed; retrying Gateway startup")
        steps.onDoctorRepairSuccess()
        return
      }
      logger.error("Brantlix doctor repair failed; not retrying Gateway startup")
    }
    const text = textOf(startupError)
    if (detectWindowsProcessInitFailure(startupError)) {
      if (windowsRetried) throw startupError
      windowsRetried = true
      logger.warn(`Windows Gateway process initialization failed: ${text}. Retrying once...`)
      await run("start/windows-init-retry-delay", () => sleep(timings.windowsRetryDelay))
      return
    }
    if (decision !== "retry") throw startupError
    logger.warn(`Transient start error: ${text}. Retrying... (${attempt}/${maxAttempts})`)
    await run("start/transient-retry-delay", () => sleep(timings.transientRetryDelay))
  }

  for (let attempt = 1; ; attempt++) {
    mark("start")
    steps.stderr.reset()
    try {
      if (await attemptStart()) return
    } catch (error) {
      await prepareRetry(error, attempt)
    }
  }
}
